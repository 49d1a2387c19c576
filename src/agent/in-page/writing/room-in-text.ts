import { isIntroduction, isMark } from "./mail-marks.ts";

interface KeptText {
  above: string;
  below: string;
}

/** What stood there around the place of a new text, such as the mail that is answered. */
const keptTexts = new WeakMap<Element, KeptText>();

/** Gives where the text between begins and ends; null where nothing of it is to be kept. */
export function makeRoomInText(area: HTMLTextAreaElement): [start: number, end: number] | null {
  const { value } = area;
  const known = keptTexts.get(area);
  const isKept = known && value.startsWith(known.above) && value.endsWith(known.below) && value.length >= known.above.length + known.below.length;
  const kept = isKept ? known : findKept(value);
  if (!kept) return null;
  keptTexts.set(area, kept);
  if (!value.endsWith(kept.below)) {
    area.setRangeText("\n\n", 0, 0, "start");
    area.dispatchEvent(new InputEvent("input", { bubbles: true, inputType: "insertLineBreak" }));
  }
  return [kept.above.length, area.value.length - kept.below.length];
}

function findKept(text: string): KeptText | null {
  const lines = text.split("\n");
  const firstFull = lines.findIndex((line) => line.trim());
  const lastFull = lines.findLastIndex((line) => line.trim());
  const isMail = lines.some(isMark) || lines[lastFull]?.startsWith(">");
  if (!isMail) return null;
  if (firstFull > 0) return { above: "", below: text };
  if (lastFull < lines.length - 1) return { above: text, below: "" };
  const first = lines.findIndex((line, index) => isMark(line) || line.startsWith(">") || (isIntroduction(line) && lines[index + 1]?.startsWith(">")));
  // Without any room, the answer gets a line of its own.
  return { above: "", below: first > 0 ? `\n${lines.slice(first).join("\n")}` : `\n\n${text}` };
}
