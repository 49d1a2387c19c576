/** The first letters of up to two words. */
export function initialsOf(name: string): string {
  return name.split(/\s+/).filter(Boolean).map((word) => Array.from(word)[0]).slice(0, 2).join("").toUpperCase();
}

/** What tells a bot from others with the same face: its emoji, or a letter where this machine has no picture for that. */
export function signOf({ icon, name }: { icon: string; name: string }): string {
  return canBeDrawn(icon) ? icon : initialsOf(name).slice(0, 1);
}

/** Chats are named after their bot, with its emoji before the name. Where that would be an empty box, it is left out. */
export function withoutUnknownSign(title: string): string {
  const [first = ""] = title;
  return /\p{Extended_Pictographic}/u.test(first) && !canBeDrawn(first) ? title.replace(/^\S+\s+/, "") : title;
}

const drawable = new Map<string, boolean>();
const sidePx = 16;

function canBeDrawn(icon: string): boolean {
  const [character = ""] = icon;
  const known = drawable.get(character);
  if (known !== undefined) return known;
  // Every font draws the same box for what it doesn't know, and nobody knows the last character of all.
  const answer = character !== "" && pixelsOf(character) !== pixelsOf("\u{10FFFF}");
  drawable.set(character, answer);
  return answer;
}

function pixelsOf(character: string): string {
  const canvas = Object.assign(document.createElement("canvas"), { width: sidePx, height: sidePx });
  const context = canvas.getContext("2d", { willReadFrequently: true });
  if (!context) return character;
  context.font = `${sidePx * 0.75}px sans-serif`;
  context.textBaseline = "top";
  context.fillText(character, 0, 0);
  return context.getImageData(0, 0, sidePx, sidePx).data.join();
}
