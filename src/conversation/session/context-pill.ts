export type PillCategory = "project" | "browser" | "xray" | "mcp" | "skill" | "file" | "diagnostics";

/** A piece of context that goes with the next message. What it stands for is read when the message is sent. */
export interface ContextPill {
  id: string;
  category: PillCategory;
  /** As the chip shows it: "@project". */
  token: string;
  label: string;
  /** The path, address or id that it is about; of diagnostics the whole text. */
  value: string;
  /** Of diagnostics: one line for each. */
  stepLines?: readonly string[];
  /** Of diagnostics: what to ask when the owner has typed nothing. */
  defaultPrompt?: string;
}
