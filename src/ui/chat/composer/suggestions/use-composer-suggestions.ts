import { useRef, useState } from "react";
import { plainly } from "#common/text/plainly.ts";
import { laterPart } from "#platform/later-part.ts";
import { composerTokenAt, type ComposerSuggestion, type ComposerToken } from "./composer-token.ts";

/** The list for the word at the cursor. */
export interface ComposerSuggestions {
  rows: readonly ComposerSuggestion[];
  selectedIndex: number;
  select: (index: number) => void;
  /** To be told whenever text or cursor change. */
  follow: (text: string, cursor: number) => void;
  close: () => void;
}

const building = laterPart(() => import("./composer-suggestions.ts"));

const closed = { rows: [], selectedIndex: 0 };

export function useComposerSuggestions(): ComposerSuggestions {
  const [list, setList] = useState<Pick<ComposerSuggestions, "rows" | "selectedIndex">>(closed);
  /** Of several lists under way only the last counts. */
  const lastToken = useRef<ComposerToken | null>(null);

  function close() {
    lastToken.current = null;
    setList(closed);
  }

  function follow(text: string, cursor: number) {
    const token = composerTokenAt(text, cursor);
    if (!token) return close();
    const known = lastToken.current;
    if (token.replaceStart === known?.replaceStart && token.rawToken === known.rawToken) return;
    lastToken.current = token;
    // Enter must not pick what the longer word has ruled out, however long the next list takes.
    setList(({ rows }) => {
      const left = rows.filter((row) => stillFits(row, token));
      return { rows: left, selectedIndex: bestMatch(left, token) };
    });
    void building.use(async ({ buildComposerSuggestions }) => {
      const rows = await buildComposerSuggestions(token);
      if (lastToken.current === token) setList({ rows, selectedIndex: bestMatch(rows, token) });
    });
  }

  return { ...list, select: (selectedIndex) => setList((current) => ({ ...current, selectedIndex })), follow, close };
}

function stillFits({ kind, token, title, subtitle }: ComposerSuggestion, { kind: wanted, query }: ComposerToken): boolean {
  const words = query.replace(/^(?:file|skill):?/, "");
  return kind === wanted && plainly(`${token}\n${title}\n${subtitle}`).includes(plainly(words));
}

/** "/a" also lists "/plan", which has an "a" in it, but means "/act". */
function bestMatch(rows: readonly ComposerSuggestion[], { rawToken }: ComposerToken): number {
  return Math.max(0, rows.findIndex(({ token }) => token.toLowerCase().startsWith(rawToken.toLowerCase())));
}
