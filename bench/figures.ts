/** Prints one measured figure beside the aim it was given. A missed aim is noted and fails nothing. */
export function report(name: string, value: number, unit: string, aim: { atMost: number } | { atLeast: number }): void {
  const isMet = "atMost" in aim ? value <= aim.atMost : value >= aim.atLeast;
  const wanted = "atMost" in aim ? `${aim.atMost} or less` : `${aim.atLeast} or more`;
  console.log(`${isMet ? "✓" : "✗"} ${name}: ${value.toFixed(value < 10 ? 2 : 0)} ${unit} (aim: ${wanted})`);
}

export function median(values: readonly number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
}
