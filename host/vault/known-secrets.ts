import type { DockedViewEvent } from "#common/operations/docked-view-operations.ts";
import type { OperationFamily } from "../operations/operation-family.ts";

/** What is shorter, or a single word, may stand in any text. */
const shortestHidden = 8;
const longestWord = 14;
/** Readings of a page cut off what goes beyond this. */
const longestName = 80;

/** Every secret that the host has held in the clear. Pages may show them, but the agent must not read them there. */
export class KnownSecrets {
  readonly #texts = new Set<string>();

  add(secret: string): void {
    // Recovery codes come as a list, and are used one by one.
    for (const text of [secret, ...secret.split("\n")].map((part) => part.trim())) {
      const isOrdinary = text.length < shortestHidden || /^https?:/i.test(text) || (text.length <= longestWord && /^\p{L}+$/u.test(text));
      if (isOrdinary) continue;
      // Forms without a script send what was typed as part of an address.
      const inAddress = new URLSearchParams([["", text]]).toString().slice(1);
      for (const form of [text, text.slice(0, longestName), encodeURIComponent(text), inAddress]) this.#texts.add(form);
    }
  }

  /** Only whole ones: what is left of a part would tell a page how well it has guessed. */
  hide<Value>(value: Value): Value {
    if (typeof value === "string") return this.#hideIn(value) as Value;
    if (typeof value !== "object" || value === null) return value;
    if (Array.isArray(value)) return value.map((item: unknown) => this.hide(item)) as Value;
    return Object.fromEntries(Object.entries(value).map(([name, item]) => [name, this.hide(item)])) as Value;
  }

  #hideIn(text: string): string {
    // Pictures are long, and hold no text.
    if (text.startsWith("data:image/")) return text;
    let hidden = text;
    for (const secret of this.#texts) hidden = hidden.replaceAll(secret, "•••");
    return hidden;
  }
}

/** The family, with no secret in its answers. */
export function withoutSecretsInAnswers(family: OperationFamily, secrets: KnownSecrets): OperationFamily {
  return (window) => Object.fromEntries(Object.entries(family(window)).map(([name, operation]) => {
    const run = operation as (...args: unknown[]) => Promise<unknown>;
    return [name, async (...args: unknown[]) => secrets.hide(await run(...args))];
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
