const signNames: Readonly<Partial<Record<string, string>>> = {
  amp: "&", lt: "<", gt: ">", quot: '"', apos: "'", nbsp: "\u00a0", ndash: "–", mdash: "—", hellip: "…", bull: "•", middot: "·", times: "×", euro: "€", rarr: "→",
};

/** "Tom & Ann" for "Tom &amp; Ann": models copy such names of signs from the pages that they have read, also within addresses. */
export function withoutEntities(text: string): string {
  return text.replace(/&(?:#(\d{2,6})|#x([\da-f]{2,5})|([a-z]{2,6}));/gi, (written, decimal?: string, hex?: string, name = "") => {
    const code = decimal ? Number(decimal) : parseInt(hex ?? "", 16);
    return signNames[name] ?? (code >= 32 && code <= 0x10ffff ? String.fromCodePoint(code) : written);
  });
}
