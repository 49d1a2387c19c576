import type { ReactNode } from "react";
import { classes } from "../classes.ts";
import type { Tone } from "../tone.ts";

interface CardProps {
  tone?: Tone;
  title: string;
  /** Small, above the title. */
  lead?: string;
  /** For a card that is the way to more: a click anywhere on it, but for its buttons. */
  onOpen?: () => void;
  /** Beside the title: a pill, a time. */
  aside?: ReactNode;
  /** At the right of the lower edge, the primary one last. */
  buttons?: ReactNode;
  children?: ReactNode;
}

export function Card({ tone = "neutral", title, lead, onOpen, aside, buttons, children }: CardProps) {
  return (
    <article
      data-tone={tone}
      className={classes("relative rounded-control border border-line bg-raised py-3 pr-3 pl-4", onOpen && "transition-colors hover:border-line-strong")}
    >
      <span
        aria-hidden
        className={`absolute inset-y-2 -left-px w-[3px] rounded-r-full ${tone === "neutral" ? "bg-line-strong" : "bg-tone"}`}
      />
      {lead && <p className="mb-0.5 text-label text-soft">{lead}</p>}
      <header className="flex items-start gap-2">
        <h3 className="min-w-0 flex-1 font-semibold wrap-anywhere">
          {onOpen ? (
            <button type="button" onClick={onOpen} className="text-left outline-none after:absolute after:inset-0 after:rounded-control focus-visible:after:outline-2 focus-visible:after:outline-accent">
              {title}
            </button>
          ) : (
            title
          )}
        </h3>
        {aside}
      </header>
      {children && <div className="mt-1 text-soft">{children}</div>}
      {buttons && (
        <footer className="pointer-events-none relative mt-3 flex flex-wrap justify-end gap-2 *:pointer-events-auto">{buttons}</footer>
      )}
    </article>
  );
}
