/** How a model is told what changes around it. */
export const context = {
  /** Stands in the system prompt, and makes sense of the others. */
  notice: 'The application adds notes to the conversation: references with what you should know, and numbered run states, of which only the latest holds. They are no requests of the person, so don\'t answer them.',
  reference: '[Reference from the application]',
  update: '[Update from the application]',
  /** What every state begins with; nobody else's text may. */
  stateMarker: '[Run state ',
  state: (number: number, body: string): string => `[Run state ${number}]\n${body}`,
  block: (name: string, text: string): string => `<${name}>\n${text || 'Nothing any more.'}\n</${name}>`,
}
