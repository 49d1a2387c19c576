/** From U+00A0 on, in their order. */
const latin =
  "nbsp iexcl cent pound curren yen brvbar sect uml copy ordf laquo not shy reg macr deg plusmn sup2 sup3 acute micro para middot cedil sup1 "
  + "ordm raquo frac14 frac12 frac34 iquest Agrave Aacute Acirc Atilde Auml Aring AElig Ccedil Egrave Eacute Ecirc Euml Igrave Iacute Icirc "
  + "Iuml ETH Ntilde Ograve Oacute Ocirc Otilde Ouml times Oslash Ugrave Uacute Ucirc Uuml Yacute THORN szlig agrave aacute acirc atilde auml "
  + "aring aelig ccedil egrave eacute ecirc euml igrave iacute icirc iuml eth ntilde ograve oacute ocirc otilde ouml divide oslash ugrave "
  + "uacute ucirc uuml yacute thorn yuml";
/**
 * A name's place in the list gives its character: "copy" has index 9, and 160 + 9 is 169, "©".
 * Keys keep their case, since "Agrave" and "agrave" differ.
 */
const names = new Map<string, string>([
  ...latin.split(" ").map((name, index) => [name, String.fromCharCode(160 + index)] as const),
  ...Object.entries({
    amp: "&", lt: "<", gt: ">", quot: '"', apos: "'", hellip: "…", mdash: "—", ndash: "–", lsquo: "‘", rsquo: "’", sbquo: "‚", ldquo: "“",
    rdquo: "”", bdquo: "„", bull: "•", euro: "€", trade: "™", larr: "←", rarr: "→", uarr: "↑", darr: "↓", minus: "−", le: "≤", ge: "≥",
    ne: "≠", infin: "∞", check: "✓", star: "☆", times: "×", thinsp: " ", ensp: " ", emsp: " ", zwnj: "", zwj: "", lsaquo: "‹", rsaquo: "›",
  }),
]);

/**
 * Works in a single pass, so "&amp;lt;" becomes "&lt;" and not "<". The semicolon may be missing.
 */
export function decodeEntities(text: string): string {
  return text.replace(/&(?:#(\d{1,7})|#x([\da-f]{1,6})|([a-z\d]{2,8}));?/gi, (written, decimal?: string, hex?: string, name?: string) => {
    // An unknown name stays as it was written, which spares addresses such as "?a=1&page=2".
    if (name) return names.get(name) ?? written;
    const code = decimal ? Number(decimal) : Number.parseInt(hex ?? "", 16);
    // Seven decimal digits can exceed the last code point, for which `String.fromCodePoint` would
    // throw. Such numbers and zero vanish.
    return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : "";
  });
}
