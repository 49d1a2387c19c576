/** Tells long names with one beginning apart (FNV-1a, at most seven characters). */
export function checksumOf(text: string): string {
  let sum = 0x811c9dc5;
  for (const character of text) sum = Math.imul(sum ^ character.charCodeAt(0), 0x01000193);
  return (sum >>> 0).toString(36);
}
