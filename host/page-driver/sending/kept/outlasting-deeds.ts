import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { readKeptRecord, writeKeptRecord } from "../../../data/kept-record.ts";
import { refusedDeeds, refusedSchema } from "../refused-deeds.ts";
import { isCode, keptSchema, setAside, type Kept } from "../set-aside.ts";

const schema = z.object({ refused: entriesOf(refusedSchema), kept: entriesOf(z.tuple([z.string(), entriesOf(keptSchema)])) });
const [soonMs, longestValue] = [200, 20_000];

/**
 * Pages keep what they couldn't send, and try again when the studio opens them the next time. So it keeps what was refused, and what nobody has looked at yet,
 * beside the browser's own storage.
 */
export class OutlastingDeeds {
  readonly #path: string;
  readonly #stopListening: () => void;
  #writing: NodeJS.Timeout | undefined;

  constructor(path: string) {
    this.#path = path;
    const { refused, kept } = schema.catch({ refused: [], kept: [] }).parse(readKeptRecord(path, "What was refused to web pages") ?? { refused: [], kept: [] });
    refusedDeeds.restore(refused);
    setAside.restore(kept);
    const writeSoon = () => void (this.#writing ??= setTimeout(() => this.#write(), soonMs).unref());
    setAside.onChange = writeSoon;
    // It may be killed the next moment.
    this.#stopListening = refusedDeeds.onChange(() => this.#write());
  }

  close(): void {
    this.#stopListening();
    setAside.onChange = () => {};
    if (this.#writing) this.#write();
  }

  #write(): void {
    clearTimeout(this.#writing);
    this.#writing = undefined;
    try {
      writeKeptRecord(this.#path, { refused: refusedDeeds.all, kept: setAside.all.map(([site, kept]) => [site, kept.map(withoutCode)]) });
    } catch (error) {
      console.error(`[DaraVor Host] ${this.#path} could not be written.`, error);
    }
  }
}

/** A code may be a key, and tells nobody what a page has kept. */
function withoutCode(kept: Kept): Kept {
  return { ...kept, value: isCode(kept.value) ? "…" : kept.value.slice(0, longestValue) };
}
