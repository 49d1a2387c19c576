import { mailAddress } from "./mail-address.ts";

const countries = "ar|at|au|be|bg|br|ca|ch|cl|cn|cz|de|dk|ee|es|eu|fi|fr|gr|hr|hu|ie|il|in|it|jp|kr|li|lt|lu|lv|mx|nl|no|nz|pl|pt|ro|se|si|sk|tr|ua|uk|za";
const usual = "com|io|net|org|app|co|ai|dev|gov|edu";
/** In a sentence without a blank, these are words. */
const likeWords = "biz|info|shop|store";
/** "müller.de", but of "打开example.com" only the site. */
const letter = "a-zA-Z\\d\\u00c0-\\u00d6\\u00d8-\\u00f6\\u00f8-\\u017f";
const bareDomain = new RegExp(`(?<![${letter}_.@/-])(?:[${letter}-]+\\.)+(?:${usual}|${countries}|${likeWords})(?![\\w-]|\\.\\w)`, "gi");
/** "Fertig.In" only lacks a blank, and "z.B.in" is no site either. */
const carefullyWritten = new RegExp(`[${letter}-]{3,}\\.(?:(?:(?:com?|org|net|ac|gov)\\.)?(?:${countries})|${likeWords})$`);
const usualSite = new RegExp(`\\.(?:${usual})$`, "i");

/** The addresses with http or https that stand in a text, as they are written. The signs of the sentence belong to none. */
export function webAddressesIn(text: string): string[] {
  const found = text.match(/https?:\/\/[^\s"'<>)\]“”‘’«»、。，；]+/gi) ?? [];
  return found.map((address) => address.replace(/[.,;:!?…*|}]+$/, ""));
}

/** Sites that a text names without "https://", such as "lowes.com". */
export function bareDomainsIn(text: string): string[] {
  const found = text.replace(mailAddress, " ").match(bareDomain) ?? [];
  return found.filter((name) => usualSite.test(name) || carefullyWritten.test(name));
}
