import { setTimeout as pause } from "node:timers/promises";
import type { DockedViewEvent } from "#common/operations/docked-view-operations.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { writtenForms } from "./secret-forms.ts";
import { SpelledOut } from "./spelled-out.ts";

const longestWaitMs = 5000;
/** What is shorter, or a single word, may stand in any text. */
export const shortestHidden = 8;
const longestWord = 14;
/** Readings of a page cut off what goes beyond this. */
const longestName = 80;

/** Every secret that the host has held in the clear. Pages may show them, but the agent must not read them there. */
export class KnownSecrets {
  readonly secrets = new Set<string>();
  /** Settles when the vault has told what it holds. */
  learning: Promise<void> = Promise.resolve();
  readonly #texts = new Set<string>();
  readonly #typed = new SpelledOut();

  add(secret: string): void {
    // Recovery codes come as a list, and are used one by one.
    for (const text of [secret, ...secret.split("\n")].map((part) => part.trim())) {
      const isOrdinary = text.length < shortestHidden || /^https?:/i.test(text) || (text.length <= longestWord && /^\p{L}+$/u.test(text));
      if (isOrdinary) continue;
      this.secrets.add(text);
      // Forms without a script send what was typed as part of an address.
      for (const form of [text.slice(0, longestName), ...writtenForms(text)]) this.#texts.add(form);
    }
  }

  /** To be called before a secret is typed into a page, which can then write it in any other way. */
  noteTyped(secret: string): void {
    this.#typed.add(secret);
  }

  /** Only whole ones: what is left of a part would tell a page how well it has guessed. */
  hide<Value>(value: Value): Value {
    return mapTexts(value, (text) => this.#hideIn(text));
  }

  #hideIn(text: string): string {
    // Pictures are long, and hold no text.
    if (text.startsWith("data:image/")) return text;
    let hidden = text;
    for (const secret of this.#texts) hidden = hidden.replaceAll(secret, "•••");
    return this.#typed.hideIn(hidden);
  }
}

/** The value with another text in the place of each. */
export function mapTexts<Value>(value: Value, change: (text: string) => string): Value {
  if (typeof value === "string") return change(value) as Value;
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value)) return value.map((item: unknown) => mapTexts(item, change)) as Value;
  return Object.fromEntries(Object.entries(value).map(([name, item]) => [name, mapTexts(item, change)])) as Value;
}

/** The family, with no secret in its answers. */
export function withoutSecretsInAnswers(family: OperationFamily, secrets: KnownSecrets): OperationFamily {
  return (window) => Object.fromEntries(Object.entries(family(window)).map(([name, operation]) => {
    const run = operation as (...args: unknown[]) => Promise<unknown>;
    return [name, async (...args: unknown[]) => {
      const answer = await run(...args);
      // A key store that waits for the owner doesn't hold up his pages for long.
      await Promise.race([secrets.learning, pause(longestWaitMs, undefined, { ref: false })]);
      return secrets.hide(answer);
    }];
  }));
}

/**
 * The family, telling its window of pages without secrets. What the owner selects and copies there stays as it is, and so
 * do the answers.
 */
export function withoutSecretsInEvents(family: OperationFamily, secrets: KnownSecrets): OperationFamily {
  return (window) => family({
    id: window.id,
    sendEvent: (name, detail) => {
      const { type = "" } = detail as Partial<DockedViewEvent>;
      window.sendEvent(name, /^(?:state|did-|console-)/.test(type) ? secrets.hide(detail) : detail);
    },
    sendPicture: (picture) => window.sendPicture(picture),
    onClosed: (listener) => window.onClosed(listener),
  });
}
