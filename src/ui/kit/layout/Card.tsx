import type { ReactNode } from "react";
import type { Tone } from "../tone.ts";

interface CardProps {
  tone?: Tone;
  title: string;
  /** Beside the title: a pill, a time. */
  aside?: ReactNode;
  /** At the right of the lower edge, the primary one last. */
  buttons?: ReactNode;
  children?: ReactNode;
}

export function Card({ tone = "neutral", title, aside, buttons, children }: CardProps) {
  return (
    <article data-tone={tone} className="relative rounded-control border border-line bg-raised py-3 pr-3 pl-4">
      <span
        aria-hidden
        className={`absolute inset-y-2 -left-px w-[3px] rounded-r-full ${tone === "neutral" ? "bg-line-strong" : "bg-tone"}`}
      />
      <header className="flex items-start gap-2">
        <h3 className="min-w-0 flex-1 font-semibold wrap-anywhere">{title}</h3>
        {aside}
      </header>
      {children && <div className="mt-1 text-soft">{children}</div>}
      {buttons && <footer className="mt-3 flex flex-wrap justify-end gap-2">{buttons}</footer>}
    </article>
  );
}
