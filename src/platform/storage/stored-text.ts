import { z } from "zod";
import { unreadIn, withUnread } from "#common/stored/entries.ts";
import { isGone } from "#common/stored/merge-copies.ts";
import { parseJson } from "#common/text/parse-json.ts";
import { observable } from "../state/observable.ts";
import { keyValueStore } from "./key-value-store.ts";
import { formOf } from "./stored-form.ts";

/** The keys that this window has written anew because it couldn't read what stood there. */
export const rewrittenKeys = observable<readonly string[]>([]);

/** One key of the store as a value of its schema. It knows the text it last saw, so nothing is parsed twice. */
export class StoredText<Value> {
  readonly #key: string;
  readonly #schema: z.ZodType<Value>;
  readonly #form: ReturnType<typeof formOf>;
  #text: string | null = null;
  #value: Value | undefined;
  /** The last value that came from the store, where entries of it could not be read: they are stored again with the next. */
  #readInPart: Value | undefined;

  constructor(key: string, schema: z.ZodType<Value>) {
    this.#key = key;
    this.#schema = schema;
    this.#form = formOf(key);
  }

  /** As it is stored now, for who reads seldom. */
  static at<Value>(key: string, schema: z.ZodType<Value>): StoredText<Value> {
    const stored = new StoredText(key, schema);
    stored.reread();
    return stored;
  }

  /** Undefined when nothing is stored, or nothing that this version of the program can read. */
  get value(): Value | undefined {
    return this.#value;
  }

  /** Takes over what another window has stored; true when that is new to this one. */
  reread(): boolean {
    const text = keyValueStore.read(this.#key);
    if (text === this.#text) return false;
    const whole = text === null || this.#text === null ? text : this.#form.takeOver(text, this.#text);
    if (whole !== null && whole !== text) keyValueStore.write(this.#key, whole);
    this.#text = whole;
    this.#readInPart = undefined;
    this.#value = whole === null ? undefined : this.#parse(whole);
    return true;
  }

  /** False when the value won't last: a full store keeps the old one, a forbidden store has it for the run. */
  write(value: Value): boolean {
    if (value === this.#value) return true;
    const text = this.#form.textOf(withUnread(value, this.#readInPart), this.#text);
    if (this.#value === undefined && !this.#keepUnreadable()) return false;
    const lasts = keyValueStore.write(this.#key, text);
    if (lasts || keyValueStore.read(this.#key) === text) {
      this.#text = text;
      this.#value = value;
    }
    return lasts;
  }

  remove(): void {
    this.#text = this.#form.textOfRemoved(this.#text);
    if (this.#text === null) keyValueStore.remove(this.#key);
    else keyValueStore.write(this.#key, this.#text);
    this.#value = undefined;
    this.#readInPart = undefined;
  }

  #parse(text: string): Value | undefined {
    try {
      const stored = this.#form.read(text);
      if (stored === undefined) return undefined;
      const value = this.#schema.parse(stored);
      const unread = unreadIn(value);
      if (unread.length > 0) {
        this.#readInPart = value;
        console.warn(`[DaraVor Storage] "${this.#key}" holds entries that this version can't read, and leaves alone.`, unread.join("\n"));
      }
      return value;
    } catch (error) {
      const reason = error instanceof z.ZodError ? z.prettifyError(error) : "It is no JSON.";
      console.warn(`[DaraVor Storage] "${this.#key}" holds what this version can't read. ${reason}`);
      return undefined;
    }
  }

  /** What can't be read here may be another version's, which wants it back. */
  #keepUnreadable(): boolean {
    const text = keyValueStore.read(this.#key);
    if (text === null || isGone(parseJson(text))) return true;
    const copy = `unreadable:${this.#key}`;
    console.warn(`[DaraVor Storage] "${this.#key}" is written anew; what stood there is kept as "${copy}".`);
    const isKept = keyValueStore.write(copy, text);
    if (isKept) rewrittenKeys.update((keys) => [...keys, this.#key]);
    return isKept;
  }
}
