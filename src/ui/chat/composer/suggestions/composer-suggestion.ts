import type { PillCategory } from "#conversation/session/context-pill.ts";

/** One row of the list above the composer. */
export interface ComposerSuggestion {
  id: string;
  kind: "slash" | "mention";
  /** Of a mention. */
  category?: PillCategory;
  /** What stands for it in the text: "/plan", "@project". */
  token: string;
  title: string;
  subtitle: string;
  badge: string;
  /** The command's name, or what the pill is about. */
  payload: string;
}
