/** Each provider says in its own words that a request doesn't fit its model. */
export function isSizeRefusal(error: string): boolean {
  return /context (?:length|window|size)|too (?:long|large|many tokens)|maximum number of tokens/i.test(error);
}
