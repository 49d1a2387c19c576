/** Whoever says one of these means the program, as a part of patterns. */
export const surelyCodingProgram = "zerudoravoz|claude code|codex|windsurf";

/** Beside a word that hands work over, "Cursor" is the program as well. */
export const codingProgram = `(?:${surelyCodingProgram}|cursor(?! keys?))`;
