/** Whether the second pattern is found anywhere behind the first. One pattern for both, with a gap, can take minutes. */
export function standsAfter(text: string, first: RegExp, second: RegExp): boolean {
  const found = first.exec(text);
  return found !== null && second.test(text.slice(found.index + found[0].length));
}
