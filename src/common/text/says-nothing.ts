/** What models write into a field that they have nothing for. */
export function saysNothing(text: string): boolean {
  return /^\s*(?:null|none|undefined|n\/a)[\s.]*$/i.test(text);
}
