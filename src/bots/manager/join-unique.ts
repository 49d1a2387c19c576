/** All texts of the lists, each once, in the order of their first appearance. */
export function joinUnique(...lists: (readonly string[] | undefined)[]): string[] {
  return [...new Set(lists.flatMap((list) => list ?? []))];
}
