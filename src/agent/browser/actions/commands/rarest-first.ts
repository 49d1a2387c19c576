/** Of many names, those first that are like few others: somebody's contract among a thousand pictures. */
export function rarestFirst(names: readonly string[]): string[] {
  const kindOf = (name: string) => /\.[^./]*$/.exec(name)?.[0] ?? "";
  const counts = new Map<string, number>();
  for (const name of names) counts.set(kindOf(name), (counts.get(kindOf(name)) ?? 0) + 1);
  const countOf = (name: string) => counts.get(kindOf(name)) ?? 0;
  return names.toSorted((one, other) => countOf(one) - countOf(other));
}
