import type { ReactNode } from "react";
import { ScrollArea } from "./ScrollArea.tsx";

interface PanelProps {
  title: string;
  /** Before the title. */
  sign?: ReactNode;
  /** Icon buttons at the right of the title. */
  actions?: ReactNode;
  /** One `StatusLine`. */
  status?: ReactNode;
  children: ReactNode;
}

/** Fills its place: the title and status stay, the content scrolls. */
export function Panel({ title, sign, actions, status, children }: PanelProps) {
  return (
    <section className="flex h-full min-h-0 flex-col bg-pane">
      <header className="shrink-0 border-b border-line px-3">
        <div className="flex h-10 items-center gap-1 pointer-coarse:h-12">
          {sign}
          <h2 className="min-w-0 flex-1 truncate text-title font-semibold">{title}</h2>
          <div className="-mr-1.5 flex items-center gap-1">{actions}</div>
        </div>
        {status && <div className="pb-2">{status}</div>}
      </header>
      <ScrollArea label={title} className="flex flex-col gap-2 py-3 pr-scroll-3 pl-3">{children}</ScrollArea>
    </section>
  );
}
