import { useEffect, useLayoutEffect, useRef, useState } from "react";
import type { PendingApproval } from "#agent/browser/core/contract.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { focusComposer } from "../../chat/composer/focus-composer.ts";
import { useBusyElsewhere } from "../../chat/composer/use-busy-elsewhere.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { Card } from "../../kit/layout/Card.tsx";

/** The step that waits for the owner's word, wherever the owner looks. Nothing when none does. */
export function ApprovalCard() {
  const request = useBrowserAgent(({ pendingApproval }) => pendingApproval);
  return request && <ApprovalRequest key={request.id} request={request} />;
}

function ApprovalRequest({ request }: { request: PendingApproval }) {
  const { description, reason, site, resolve } = request;
  const otherChat = useBusyElsewhere();
  const card = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // An owner who writes elsewhere goes on writing there. The focus is on no button, so that no key approves by chance.
    if (!document.activeElement?.matches("input, textarea, [contenteditable], docked-webview")) card.current?.focus();
  }, []);
  useLayoutEffect(() => () => {
    if (!card.current?.contains(document.activeElement)) return;
    // Where the dock covers the chat, the text field can't have it.
    if (card.current.closest("main")) focusComposer();
    else document.getElementById("dock-content")?.focus();
  }, []);
  useEffect(() => {
    const element = card.current;
    const denyByEscape = (event: KeyboardEvent) => {
      if (event.key !== "Escape") return;
      event.preventDefault();
      // Held down, it would deny the next one, too.
      if (!event.repeat) resolve(false);
    };
    element?.addEventListener("keydown", denyByEscape);
    return () => element?.removeEventListener("keydown", denyByEscape);
  }, [resolve]);

  return (
    <div
      ref={card}
      role="alertdialog"
      tabIndex={-1}
      aria-label={`${BrandConfig.assistantName} asks for your approval`}
      className="outline-none"
    >
      <Card
        tone="waiting"
        title={`May ${BrandConfig.assistantName} do this?`}
        buttons={
          <>
            <Button onClick={() => resolve(false)}>Deny</Button>
            <Button kind="primary" answers={request} onClick={() => resolve(true)}>
              Approve
            </Button>
          </>
        }
      >
        {otherChat && <p className="truncate">{`For “${otherChat}”`}</p>}
        {/* Above what the page can make as long as it likes. */}
        {site && <p className="font-medium wrap-anywhere text-strong">{`On ${site}`}</p>}
        <StepText text={description} />
        {/* However long the step's text is, why he is asked stays in view. */}
        {reason && <p className="mt-3 max-h-30 overflow-y-auto wrap-anywhere whitespace-pre-wrap text-strong">{reason}</p>}
      </Card>
    </div>
  );
}

/** A command can begin harmlessly, and go on where nobody looks. */
function StepText({ text }: { text: string }) {
  const area = useRef<HTMLParagraphElement>(null);
  const [isLong, setLong] = useState(false);
  useLayoutEffect(() => {
    const { scrollHeight = 0, clientHeight = 0 } = area.current ?? {};
    setLong(scrollHeight > clientHeight + 1);
  }, [text]);
  return (
    <>
      <p ref={area} className="max-h-40 overflow-y-auto wrap-anywhere whitespace-pre-wrap text-strong">{text}</p>
      {isLong && <p className="mt-1">This text goes on. Scroll in it to read the rest.</p>}
    </>
  );
}
