import styles from './ChatMessage.module.css'

/** A reply's text before there is anything that could read its Markdown. */
export const Paragraphs = ({ text }: { text: string }) =>
  text.split('\n\n').map((paragraph, index) => <p key={index} className={styles['paragraph']}>{paragraph}</p>)
