/** What a model reads when it goes on with work that did not come to its end. */
export const recovery = {
  interrupted: 'the application was closed while you worked, and the person wants you to go on',
  budgetRaised: 'the money for this work had run out, and the person has added to it',
  retried: 'your last attempt did not come to its end, and the person wants you to try again',
  goOn: (reason: string, uncertain: readonly string[]): string => [
    `[From the application: ${reason}. Go on from where the work stands, without repeating what is done.`,
    uncertain.length > 0 && `Nobody knows whether these calls took effect: ${uncertain.join(', ')}. Find out before you make them again, and tell the person.`,
  ].filter(Boolean).join(' ') + ']',
}
