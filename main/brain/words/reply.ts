/**
 * Holds the message that asks for the rest of a reply.
 */
export const reply = {
  goOn: '[From the application: your reply reached the length that you can write at once. Go on exactly where it stopped, without repeating or announcing anything.]',
}
