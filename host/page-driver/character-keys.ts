import type { Key } from "./hand.ts";

/** Code, key code, and what the key writes without and with Shift, as on an American keyboard. */
const signKeys: [code: string, keyCode: number, signs: string][] = [
  ["Space", 32, " "], ["Semicolon", 186, ";:"], ["Equal", 187, "=+"], ["Comma", 188, ",<"], ["Minus", 189, "-_"],
  ["Period", 190, ".>"], ["Slash", 191, "/?"], ["Backquote", 192, "`~"], ["BracketLeft", 219, "[{"],
  ["Backslash", 220, "\\|"], ["BracketRight", 221, "]}"], ["Quote", 222, "'\""],
];
const digitKeys = [...")!@#$%^&*("].map((sign, digit) => [`Digit${digit}`, 48 + digit, `${digit}${sign}`] as const);
const letterKeys = [..."ABCDEFGHIJKLMNOPQRSTUVWXYZ"].map(
  (letter) => [`Key${letter}`, letter.charCodeAt(0), letter.toLowerCase() + letter] as const,
);

/** The key that writes a character. Those that other keyboards have, or none, are missing. */
export const characterKeys: ReadonlyMap<string, Key & { isShifted: boolean }> = new Map(
  [...signKeys, ...digitKeys, ...letterKeys].flatMap(([code, keyCode, signs]) =>
    [...signs].map((key, index) => [key, { key, code, keyCode, isShifted: index === 1 }]),
  ),
);
