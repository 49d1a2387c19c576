import { mailAddress } from "./mail-address.ts";

const bareDomain = /(?<![\w.@/-])(?:[a-z\d-]+\.)+(?:com|io|net|org|app|co|ai|dev)(?![\w-]|\.\w)/gi;

/** The addresses with http or https that stand in a text, as they are written. The signs of the sentence belong to none. */
export function webAddressesIn(text: string): string[] {
  const found = text.match(/https?:\/\/[^\s"'<>)\]“”‘’«»、。，；]+/gi) ?? [];
  return found.map((address) => address.replace(/[.,;:!?…*|}]+$/, ""));
}

/** Sites that a text names without "https://", such as "lowes.com". */
export function bareDomainsIn(text: string): string[] {
  return text.replace(mailAddress, " ").match(bareDomain) ?? [];
}
