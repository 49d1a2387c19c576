const latin = /^[\p{Script=Latin}\d-]+$/u;

/** "https://müller.de/" for "https://xn--mller-kva.de/", which nobody knows again. Letters of other scripts could pass for a site that they aren't, and stay as they are. */
export function shownAddress(address: string): string {
  return address.replace(/^(?:[a-z]+:\/\/)?[^/?#]*/i, (site) => site.replace(/(?<![\w-])xn--([a-z\d-]+)/gi, (label, code: string) => {
    const name = decodeLabel(code.toLowerCase());
    return latin.test(name) ? name : label;
  }));
}

/** Punycode, RFC 3492: first the plain letters, then how far each other one lies behind the last. */
function decodeLabel(code: string): string {
  const plainEnd = code.lastIndexOf("-");
  const letters = code.slice(0, Math.max(plainEnd, 0)).split("");
  let [letter, place, bias] = [128, 0, 72];
  for (let at = plainEnd + 1; at < code.length;) {
    const before = place;
    for (let [weight, base] = [1, 36]; ; base += 36) {
      const sign = Number.parseInt(code.charAt(at), 36);
      if (Number.isNaN(sign)) return "";
      at += 1;
      const digit = sign < 10 ? sign + 26 : sign - 10;
      place += digit * weight;
      const threshold = Math.min(Math.max(base - bias, 1), 26);
      if (digit < threshold) break;
      weight *= 36 - threshold;
    }
    const count = letters.length + 1;
    bias = nextBias(place - before, count, before === 0);
    letter += Math.floor(place / count);
    if (letter > 0x10ffff) return "";
    place %= count;
    letters.splice(place, 0, String.fromCodePoint(letter));
    place += 1;
  }
  return letters.join("");
}

function nextBias(distance: number, count: number, isFirst: boolean): number {
  let rest = Math.floor(distance / (isFirst ? 700 : 2));
  rest += Math.floor(rest / count);
  let base = 0;
  for (; rest > 455; base += 36) rest = Math.floor(rest / 35);
  return base + Math.floor((36 * rest) / (rest + 38));
}
