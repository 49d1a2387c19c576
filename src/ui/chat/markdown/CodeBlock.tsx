/*
 * Draws code in a frame, with its language and a button to copy it above. The mark for streaming
 * needs both an open fence and surroundings that aren't marked as no longer busy, which the style
 * finds out without a property for it.
 */
import { Check, Copy } from "lucide-react";
import { Button } from "../../kit/controls/Button.tsx";
import { useCopyFeedback } from "../../kit/controls/use-copy-feedback.ts";
import { scrollsByKeyboard } from "./scrolls-by-keyboard.ts";

interface CodeBlockProps {
  /**
   * Shown in capitals; an empty one leaves the caption blank, and the button keeps its place.
   */
  language: string;
  /**
   * Copied just as it came, while the drawn text loses the white space at its end.
   */
  code: string;
  /** The closing fence is still to come. */
  isUnclosed: boolean;
}

export function CodeBlock({ language, code, isUnclosed }: CodeBlockProps) {
  const { hasCopied, copy } = useCopyFeedback();
  return (
    <figure className="min-w-0 overflow-hidden rounded-control border border-line bg-window">
      <figcaption className="flex select-none items-center border-b border-line bg-raised py-0.5 pr-0.5 pl-3 text-label">
        <span className="min-w-0 flex-1 truncate font-medium tracking-wider text-soft">
          {language.toUpperCase()}
          {/* A reply that ended in the middle of its code doesn't stream any more. */}
          {isUnclosed && <span className="in-[[aria-busy=false]]:hidden"> · streaming…</span>}
        </span>
        <Button size="small" kind="quiet" icon={hasCopied ? Check : Copy} onClick={() => void copy(code)}>
          {hasCopied ? "Copied" : "Copy"}
        </Button>
      </figcaption>
      <pre {...scrollsByKeyboard} className="overflow-x-auto px-3 py-2.5 font-mono text-code -outline-offset-2">
        <code>{code.trimEnd()}</code>
      </pre>
    </figure>
  );
}
