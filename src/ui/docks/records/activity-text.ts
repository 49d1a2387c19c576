import { plainLine } from "#common/text/plain-line.ts";
import { BrandConfig } from "#settings/brand-config.ts";

/** An entry as the owner reads it: without Markdown, and with the names that he knows the assistant and his coding program by. */
export function activityText(text: string, programName = "the coding program"): string {
  return plainLine(text)
    // The company's name is in the vault as it stands.
    .replace(/Vyra Bot(?! Studio)/g, BrandConfig.assistantName)
    .replaceAll("Zerudoravoz", programName)
    .replace(/^./u, (letter) => letter.toUpperCase());
}
