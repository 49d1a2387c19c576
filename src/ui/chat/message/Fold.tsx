/*
 * Folds content away beneath a summary, using the browser's own details element, so opening and
 * closing needs no state here. FoldedLines puts a plain list of lines into such a fold.
 */
import { ChevronRight } from "lucide-react";
import type { ReactNode } from "react";

interface FoldProps {
  summary: ReactNode;
  isOpen?: boolean;
  children: ReactNode;
}

/** What the owner may want to see and mostly doesn't. */
export function Fold({ summary, isOpen, children }: FoldProps) {
  // A click opens or closes it without telling React, which writes the attribute again only when
  // isOpen itself changes.
  return (
    <details open={isOpen} className="group/fold min-w-0 text-control">
      <summary className="touch-target -ml-1 inline-flex cursor-pointer list-none items-center gap-1 rounded-inner px-1 text-soft transition-colors select-none hover:text-strong">
        <ChevronRight aria-hidden className="size-3.5 transition-transform group-open/fold:rotate-90" />
        {summary}
      </summary>
      <div className="mt-1.5 ml-1.5 border-l border-line pl-3.5 text-soft">{children}</div>
    </details>
  );
}

export function FoldedLines({ summary, lines }: { summary: string; lines: readonly string[] }) {
  // Without lines there is no summary either, so callers needn't check first.
  if (lines.length === 0) return null;
  return (
    <Fold summary={summary}>
      <ul className="flex flex-col gap-0.5">
        {lines.map((line, index) => (
          <li key={index} className="wrap-anywhere">
            {line}
          </li>
        ))}
      </ul>
    </Fold>
  );
}
