/** For a shell, with only its signs for other names left open: "$HOME/Bills of "*.pdf. Null for what it could take for an order. */
export function quotedWay(way: string): string | null {
  // A program would take "-delete" for a switch.
  const path = way.replace(/^~(?=\/|$)/, "$HOME").replace(/^-/, "./-");
  if (/["`\\]|\$(?!HOME(?:\/|$))/.test(path)) return null;
  return path.split(/(\*+|\?)/).map((part, place) => (place % 2 === 0 && part ? `"${part}"` : part)).join("");
}
