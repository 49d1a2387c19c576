/*
 * The cases are worked through at two rendering speeds, because the same sentence stays whole when
 * it is rendered quickly and is cut when it is slow.
 */
import { expect, it } from "vitest";
import { cutForFirstSound } from "./first-clause.ts";

/**
 * The first sentence has 53 characters: at 13 ms each it is ready in 689 ms, just within the short
 * wait of 700, while at 40 ms it would take 2120.
 */
const strong = 13;
const weak = 40;

it.each<[string, number, string[]]>([
  ["The build is green again, and nobody had to touch it.", strong, ["The build is green again, and nobody had to touch it."]],
  ["The build is green again, and nobody had to touch it.", weak, ["The build is green again,", "and nobody had to touch it."]],
  ["Well, it took four minutes and a half on the old machine: that is less than it took yesterday.", weak, [
    "Well, it took four minutes and a half on the old machine:", "that is less than it took yesterday.",
  ]],
  ["Since the build is green, nobody has to touch a thing before the office opens on Monday morning at nine.", weak, [
    "Since the build is green, nobody has to touch a thing before the office opens on Monday morning at nine.",
  ]],
  ["<whispering>The build is green again, and nobody had to touch it.</whispering>", weak, [
    "<whispering>The build is green again, and nobody had to touch it.</whispering>",
  ]],
])("begins %j with what can be heard while the rest is rendered at %i ms a character", (sentence, renderMsPerCharacter, pieces) => {
  expect(cutForFirstSound(sentence, renderMsPerCharacter)).toEqual(pieces);
});
