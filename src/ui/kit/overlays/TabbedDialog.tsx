import { useEffect, useRef, type ComponentProps } from "react";
import { ScrollArea } from "../layout/ScrollArea.tsx";
import { StatusLine } from "../layout/StatusLine.tsx";
import { Tabs } from "../layout/Tabs.tsx";
import { Overlay } from "./Overlay.tsx";

interface TabbedDialogProps<Id extends string> extends Omit<ComponentProps<typeof Tabs<Id>>, "label"> {
  isOpen: boolean;
  onClose: () => void;
  title: string;
  /** What the last step has brought, along the lower edge. */
  status?: string;
}

/**
 * A large dialog of several pages. It keeps its size and its tabs stay in sight, whichever page is open. One in which the
 * owner writes stands in an `Activity`, and so has his words when he comes back to it.
 */
export function TabbedDialog<Id extends string>({ isOpen, onClose, title, status, children, ...tabs }: TabbedDialogProps<Id>) {
  const page = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Given back, its promise would be called when the dialog closes.
    page.current?.scrollTo(0, 0);
  }, [tabs.current]);
  return (
    <Overlay
      isOpen={isOpen}
      onClose={onClose}
      title={title}
      layer="z-dialog"
      className="inset-0 m-auto h-[min(85dvh,800px)] w-[calc(100vw-24px)] max-w-[760px] animate-dialog rounded-dialog border"
    >
      <Tabs label={title} {...tabs}>
        <ScrollArea ref={page} className="flex flex-col gap-3 pt-4 pr-scroll-4 pb-4 pl-4">{children}</ScrollArea>
      </Tabs>
      {status && <footer className="shrink-0 border-t border-line px-4 py-2 [&_output]:line-clamp-3 [&_output]:whitespace-normal"><StatusLine>{status}</StatusLine></footer>}
    </Overlay>
  );
}
