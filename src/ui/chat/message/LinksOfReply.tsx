/*
 * Catches clicks on links in a reply before the links' own handlers see them. A link that may not
 * open at once is stopped and kept in state, which brings up a dialog with its real address. On
 * confirmation the same element is clicked again, and a ref lets that one click pass the check.
 */
import { Suspense, useRef, useState, type MouseEvent, type ReactNode } from "react";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { lazyPart } from "../../kit/lazy-part.ts";

const ConfirmDialog = lazyPart(() => import("../../kit/overlays/ConfirmDialog.tsx").then((module) => module.ConfirmDialog));

/** Shows the owner where a link leads before it opens, unless that is known to do no harm: its words may say something else. */
export function LinksOfReply({ message, children }: { message: ChatMessage; children: ReactNode }) {
  const [asked, setAsked] = useState<HTMLAnchorElement | null>(null);
  // A ref and not state, because check must see it during the click that open sends, before any
  // new render.
  const allowed = useRef<HTMLAnchorElement | null>(null);

  // Runs in the capture phase, so stopping the event here keeps it from the link's handlers. The
  // auxiliary click brings in the middle button; the right one, button 2, only opens a menu and
  // passes.
  function check(event: MouseEvent) {
    const link = event.target instanceof Element ? event.target.closest("a") : null;
    if (!link || event.button === 2 || link === allowed.current || opensAtOnce(message, link.href)) return;
    event.preventDefault();
    event.stopPropagation();
    setAsked(link);
  }

  function open() {
    // click() runs its handlers before it returns, so the permission holds for just this click and
    // the next one asks again.
    allowed.current = asked;
    asked?.click();
    allowed.current = null;
  }

  return (
    <div className="contents" onClickCapture={check} onAuxClickCapture={check}>
      {children}
      {asked && (
        <Suspense>
          <ConfirmDialog
            isOpen
            title="Open this page?"
            text={`${asked.href}\n\nNobody has checked what opening it does, or what it tells the site.`}
            confirmLabel="Open"
            onConfirm={open}
            onClose={() => setAsked(null)}
          />
        </Suspense>
      )}
    </div>
  );
}

function opensAtOnce({ id, isStreaming, checkedLinks }: ChatMessage, address: string): boolean {
  const at = normalizeUrlForComparison(address);
  // Which links may open is known once the answer is whole.
  const isUndecided = isStreaming && chatStore.getState().sessions.some(({ hasReadOutside, messages }) => hasReadOutside && messages?.at(-1)?.id === id);
  // A finished reply without a list opens its links at once, while an empty list makes them ask.
  // As long as the reply is undecided, the list isn't consulted.
  return at === "" || (!isUndecided && (checkedLinks?.includes(at) ?? true));
}
