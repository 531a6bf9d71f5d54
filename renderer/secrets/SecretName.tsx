/*
 * Draws the name of a secret in its own style.
 */
import styles from './SecretName.module.css'

export const SecretName = ({ name }: { name: string }) => <span className={styles['name']}>{name}</span>
