import type { ReactNode } from "react";
import { laterPart } from "#platform/later-part.ts";
import { classes } from "../../kit/classes.ts";
import { CopyButton } from "../../kit/controls/CopyButton.tsx";
import { clock, shortMoment } from "../../kit/dates.ts";
import { useToday } from "../../kit/hooks/use-today.ts";

const copying = laterPart(() => import("./message-to-html.ts"));
const calendar = new Intl.DateTimeFormat(undefined, { dateStyle: "full", timeStyle: "short" });

interface MessageFooterProps {
  timestamp: number;
  /** What the copy button copies; without text there is none. */
  text: string;
  /** The text is Markdown. */
  isMarkdown?: boolean;
  /** Beside a text is no room for the day. */
  isBesideText?: boolean;
  className?: string;
  children?: ReactNode;
}

/** Shows when the pointer or the focus is in the message. */
export function MessageFooter({ timestamp, text, isMarkdown = false, isBesideText = false, className, children }: MessageFooterProps) {
  // The row around it isn't drawn again with a new day.
  useToday();
  return (
    <footer
      className={classes(
        "flex h-control-small select-none items-center gap-2 text-label text-soft tabular-nums transition-opacity",
        // The button's sign stands beneath the text, and not its edge.
        text && "-mx-1 pointer-coarse:-mx-2.5",
        "group-focus-within/message:opacity-100 group-hover/message:opacity-100 pointer-fine:opacity-0",
        className,
      )}
    >
      {text && <CopyButton size="small" label="Copy message" getText={() => text} getHtml={isMarkdown ? () => copying.now?.messageToHtml(text) : undefined} />}
      <time dateTime={new Date(timestamp).toISOString()} title={calendar.format(timestamp)} className="shrink-0">
        {isBesideText ? clock.format(timestamp) : shortMoment(timestamp)}
      </time>
      {children}
    </footer>
  );
}
