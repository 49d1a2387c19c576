import { stripVTControlCharacters } from "node:util";
import { firstCharacters } from "#common/text/first-characters.ts";

const headLength = 8000;
const tailLength = 24_000;

/** What a program printed: all of it, or its beginning and its end. */
export class OutputLog {
  #head = "";
  #tail = "";
  #dropped = 0;

  add(text: string): void {
    const room = headLength - this.#head.length;
    this.#head += text.slice(0, room);
    this.#tail += text.slice(room);
    // Cut now and then, not for every line.
    if (this.#tail.length > 4 * tailLength) this.#cutTail();
  }

  text(): string {
    if (this.#tail.length > tailLength) this.#cutTail();
    if (this.#dropped === 0) return asShown(this.#head + this.#tail);
    const tail = this.#tail.replace(/^[\uDC00-\uDFFF]/, "");
    return asShown(`${firstCharacters(this.#head, headLength)}\n\n... [${this.#dropped} characters left out] ...\n\n${tail}`);
  }

  #cutTail(): void {
    this.#dropped += this.#tail.length - tailLength;
    this.#tail = this.#tail.slice(-tailLength);
  }
}

/** What stands in a terminal in the end: no colours, and of a progress bar its last state. */
function asShown(output: string): string {
  const lines = stripVTControlCharacters(output).split("\n").map((line) => line.split("\r").findLast(Boolean) ?? "");
  const text = lines.join("\n");
  const isBinary = text.split("\uFFFD").length > text.length / 5 + 1;
  return isBinary ? "[binary data]" : text;
}
