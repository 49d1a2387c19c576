/** The number by which a target names its element: "#12", "[#12]", "12", or as a reading writes it, `#12 button "Save"`. "" for words. */
export function elementNumberIn(target: string): string {
  const [, alone, inLine] = /^(?:• )?(?:\[?#?(v?\d+)\]?$|\[?#(v?\d+)\]? (?:[\w ]+ )?")/i.exec(target.trim()) ?? [];
  return alone ?? inLine ?? "";
}
