/*
 * Checks two ways to look for words: saysWord, which builds a pattern of a word's forms, and
 * phrasePattern, which takes phrases.
 */
import { expect, it } from "vitest";
import { phrasePattern } from "./phrase-pattern.ts";
import { saysWord } from "./word-forms.ts";

// "planning" fits because the last letter may be doubled before "ing". In "planet" and "planes"
// letters are left over behind each allowed ending, and a form must not have a letter or digit
// next to it.
it.each([
  ["invoice", "all Invoices of May", true], ["invoices", "find_invoice", true], ["cancel", "the cancellation", true], ["cancel", "cancelled", true],
  ["query", "two queries", true], ["delete", "Deleting it", true], ["status", "status", true], ["Rechnung", "die Rechnungen", true], ["c++", "in c++", true],
  ["plan", "planning a trip", true], ["plan", "a planet", false], ["plan", "two planes", false], ["move", "remove it", false], ["move", "a movie", false],
  ["subscribe", "unsubscribe", false], ["new", "a newsletter", false],
])("%s is said in %j: %s", (word, text, isSaid) => expect(saysWord(text, word)).toBe(isSaid));

// With " ?" the blank may be missing, as in "Rollback"; a plain blank has to be there, so
// "donttouch" isn't found.
it.each([
  ["Rollback", true], ["roll back", true], ["roll\nback", true], ["controlback", false], ["don’t  touch", true], ["dont touch", true], ["donttouch", false],
])("finds a phrase in %j: %s", (text, isFound) => expect(phrasePattern("roll ?back", "don't touch").test(text)).toBe(isFound));
