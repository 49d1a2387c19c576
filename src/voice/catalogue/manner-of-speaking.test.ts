/*
 * Pins the exact spelling that impediments and accents give to a text, and the wording of the
 * prompts for both. The tables pass a strength with each row, so that rows with the same id can
 * stand on both sides of a threshold. A changed pattern, threshold or table order shows here as a
 * different string.
 */
import { expect, it } from "vitest";
import { applyAccentDialect, buildAccentStylePrompt } from "./accents.ts";
import { applySpeechImpediments, buildImpedimentStylePrompt } from "./speech-impediments.ts";

// At 40 the lisp leaves the end of "cats" alone, at 50 it gives "cath", because plurals change
// from 45. 150 is held to 100, and 0 counts as the standard strength. The stutter at 5 finds no
// word that fits: all three begin with a vowel.
it.each([
  ["frontal_lisp", 40, "Sunny cats kiss", "Thunny cats kith"],
  ["frontal_lisp", 50, "cats and dogs", "cath and dogth"],
  ["frontal_lisp", 150, "a busy zoo", "a buthy thoo"],
  ["lateral_lisp", 65, "So, classes", "Sho, clashes"],
  ["missing_tooth_whistle", 65, "So so", "Sso sso"],
  ["rhotacism", 65, "<laugh> really very great", "<laugh> weally vewy gweat"],
  ["lambdacism", 65, "Like yellow", "Wike yewow"],
  ["ogre_tusks", 65, "The proper village", "de bwroper bwillage"],
  ["vampire_fangs", 65, "So yes", "Ssso yess"],
  ["stuffed_nose", 65, "My nose", "Mby ndose"],
  ["tavern_tipsy", 65, "Stop yes", "Shtop yesh"],
  ["stutter", 60, "The Hello there my friend", "The H-hello there my friend"],
  ["stutter", 70, "Hello there my friend", "H-hello t-there my friend"],
  ["stutter", 5, "USAge iPhone apple", "USAge iPhone apple"],
  ["glitchy_android", 65, "The system starts", "The sy-sy-stem starts"],
  ["out_of_breath", 0, "Well, I think, maybe,", "Well, <sigh> I think, <sigh> maybe,"],
])("speaks with %s at %i", (impediment, intensity, text, spoken) => {
  expect(applySpeechImpediments(text, [impediment], intensity)).toBe(spoken);
});

// The stutter repeats the T of "Thomething". The other way round, "S-something" would end as
// "S-thomething". The unknown id is passed over.
it("lisps before it stutters, whatever was chosen first", () => {
  expect(applySpeechImpediments("Something", ["stutter", "frontal_lisp", "unknown"])).toBe("T-thomething");
});

// The drawl already shortens "talking" at 50, but swaps "going to" only in the row at 75. The
// wisp's row also expects the sigh tag to come through whole.
it.each([
  ["southern_drawl", 75, "We are going to start talking, you all", "We are fixin to start talkin', y'all"],
  ["southern_drawl", 50, "We are going to start talking", "We are going to start talkin'"],
  ["new_york", 40, "coffee", "coffee"],
  ["sneaky_goblin", 75, "Hello, I think something is here", "'ello, I fink somethin' is 'ere"],
  ["scottish_highland", 75, "You don’t have your little house? Yes", "Ye dinnae have yer wee house? Aye"],
  ["irish_lilt", 75, "My morning", "Me mornin'"],
  ["french_romantic", 75, "This is the happy one", "Zis is ze 'appy one"],
  ["russian_slavic", 75, "That is a bear", "Zat is bear"],
  ["lizardfolk_reptilian", 70, "Sam sees zebras", "Sssam ssseesss zzzebrasss"],
  ["lizardfolk_reptilian", 50, "Sam sees zebras", "Sssam sseess zzebrass"],
  ["werewolf_lycan", 50, "great red Road", "grrreat rred Rrroad"],
  ["wisp_spirit", 75, "She waits, <sigh> here", "shhhe waits, ... <sigh> here"],
  ["high_elf", 75, "The morning", "The morning"],
  ["", 75, "The morning", "The morning"],
])("speaks with the accent %s at %i", (accent, intensity, text, spoken) => {
  expect(applyAccentDialect(text, accent, intensity)).toBe(spoken);
});

it("describes the manner to voices that take a prompt", () => {
  expect(buildAccentStylePrompt("irish_lilt", 79)).toBe("a melodic Irish lilt (clear, authentic, natural accent/creature dialect at 79% intensity)");
  expect(buildAccentStylePrompt("american_standard")).toBe("");
  // Masculinity falls back to 50, which is enough for the balance sentence.
  expect(buildImpedimentStylePrompt([], undefined, { femininity: 70 })).toMatch(/^Vocal resonance balance: 70% feminine .* 50% deep chest/);
  expect(buildImpedimentStylePrompt(["stutter"], 80, { masculinity: 70 })).toMatch(/baritone resonance\. stutters .* \(pronounced, heavy intensity, 80%\)$/);
  expect(buildImpedimentStylePrompt([], undefined, { femininity: 50, masculinity: 50 })).toBe("");
});
