import styles from './MessageList.module.css'

/** Apart, because a growing text that is one piece is laid out anew from its beginning for every frame. */
export const Paragraphs = ({ text }: { text: string }) =>
  text.split('\n\n').map((paragraph, index) => <p key={index} className={styles['paragraph']}>{paragraph}</p>)
