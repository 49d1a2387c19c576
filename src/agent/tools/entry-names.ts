/** For the entries of a list, whose fields models name as they please: each gets its own name, by what else it is called. */
export function withOwnNames(otherNames: Readonly<Record<string, readonly string[]>>): (entry: unknown) => unknown {
  return (entry) => {
    if (typeof entry !== "object" || entry === null) return entry;
    const fields = entry as Readonly<Record<string, unknown>>;
    const named = Object.entries(otherNames).map(([name, others]) => [name, [name, ...others].map((some) => fields[some]).find((value) => value !== undefined)] as const);
    return { ...fields, ...Object.fromEntries(named.filter(([, value]) => value !== undefined)) };
  };
}
