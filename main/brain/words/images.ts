/** What a model reads about the pictures that it has made. */
export const images = {
  noModel: 'No model that makes images is set up. Tell the person that they can add a provider with one in the settings.',
  made: (names: readonly string[], model: string): string => `Made with ${model} and put into your reply: ${names.join(', ')}. The person sees it there; don't describe or link it again.`,
  failed: (reason: string): string => `No image was made (${reason}). Don't try again by yourself, since each try may cost money; tell the person.`,
}
