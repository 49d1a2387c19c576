import { Fragment, useEffect, useLayoutEffect, useRef, useState } from "react";
import type { PendingApproval } from "#agent/browser/core/contract.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { focusComposer } from "../../chat/composer/focus-composer.ts";
import { useBusyElsewhere } from "../../chat/composer/use-busy-elsewhere.ts";
import { useBotAtWork } from "../../frame/use-chat-bot.ts";
import { classes } from "../../kit/classes.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { isTextField } from "../../kit/is-text-field.ts";
import { Card } from "../../kit/layout/Card.tsx";
import { Fold } from "../../kit/layout/Fold.tsx";

/** The step that waits for the owner's word, wherever the owner looks. Nothing when none does. */
export function ApprovalCard() {
  const request = useBrowserAgent(({ pendingApproval }) => pendingApproval);
  return request && <ApprovalRequest key={request.id} request={request} />;
}

function ApprovalRequest({ request }: { request: PendingApproval }) {
  const { description, reason, site, chat, resolve, card: { headline, facts, why, content, isCode, yes } } = request;
  const more = reason.split("\n").filter((line) => !why.includes(line));
  const details = [description, more.join("\n")].filter(Boolean).join("\n\n");
  const busyElsewhere = useBusyElsewhere();
  const botName = useBotAtWork()?.name ?? BrandConfig.assistantName;
  // A phone doesn't know which bot is at work there.
  const worker = isPairedPhone() ? "your computer" : botName;
  const otherChat = chat || busyElsewhere;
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
    const denyByEscape = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || event.isComposing || !card.current || meansSomethingElse(event, card.current)) return;
      event.preventDefault();
      // Held down, it would deny the next one, too.
      if (!event.repeat) resolve(false);
    };
    addEventListener("keydown", denyByEscape, { capture: true });
    return () => removeEventListener("keydown", denyByEscape, { capture: true });
  }, [resolve]);

  return (
    <div
      ref={card}
      role="alertdialog"
      tabIndex={-1}
      aria-label={`${worker} asks for your approval`}
      // Where there is less room than it takes, it scrolls, and its buttons stay in view.
      className="min-h-24 overflow-y-auto rounded-control outline-none [&_footer]:sticky [&_footer]:bottom-0 [&_footer]:mt-1 [&_footer]:-mb-3 [&_footer]:bg-raised [&_footer]:pt-2 [&_footer]:pb-3 [&_h3]:text-title [&_:is(h3,p,pre)]:text-left [&_:is(h3,p,pre)]:[unicode-bidi:plaintext]"
    >
      <Card
        tone="waiting"
        lead={`May ${worker} do this?`}
        title={headline}
        buttons={
          <>
            <Button answers={request} onClick={() => resolve(false)} className="min-w-20 max-tablet:flex-1">No</Button>
            <Button kind="primary" answers={request} onClick={() => resolve(true)} className="min-w-20 max-tablet:flex-1">{yes}</Button>
          </>
        }
      >
        {(site || facts.length > 0) && (
          <p className="line-clamp-3 wrap-anywhere">
            {site && <bdi dir="ltr" className="font-medium text-strong">{site}</bdi>}
            {facts.map((fact, index) => <Fragment key={fact}>{(site || index > 0) && " · "}<bdi>{fact}</bdi></Fragment>)}
          </p>
        )}
        {otherChat && <p className="truncate">{`For “${otherChat}”`}</p>}
        {content && <StepContent text={content} isCode={isCode} />}
        {/* However long the rest is, why he is asked stays in view. */}
        {why && <p className="mt-2 max-h-30 overflow-y-auto wrap-anywhere whitespace-pre-wrap text-strong">{why}</p>}
        {details !== headline && (
          <Fold label="Details">
            <p className="max-h-60 overflow-y-auto pb-1 wrap-anywhere whitespace-pre-wrap">{details}</p>
          </Fold>
        )}
      </Card>
    </div>
  );
}

/** A menu or a dialog closes by Escape, and beside the chat, an editor or a terminal has a use of its own for it. */
function meansSomethingElse({ target }: KeyboardEvent, card: Element): boolean {
  if (!(target instanceof Element) || card.contains(target)) return false;
  const isOverCard = card.closest("[inert], [aria-hidden='true']") !== null || target.closest("[role='dialog'], [role='menu'], [role='listbox']") !== null;
  return isOverCard || (isTextField(target) && !target.closest("main"));
}

/** A command can begin harmlessly, and go on where nobody looks. */
function StepContent({ text, isCode }: { text: string; isCode: boolean }) {
  const area = useRef<HTMLPreElement>(null);
  const [isLong, setLong] = useState(false);
  useLayoutEffect(() => {
    const { scrollHeight = 0, clientHeight = 0 } = area.current ?? {};
    setLong(scrollHeight > clientHeight + 1);
  }, [text]);
  return (
    <>
      <pre ref={area} className={classes("mt-2 max-h-[min(--spacing(56),28dvh)] overflow-y-auto rounded-inner bg-strong/4 px-2 py-1.5 wrap-anywhere whitespace-pre-wrap text-strong", isCode ? "font-mono text-code" : "font-sans")}>{text}</pre>
      {isLong && <p className="mt-1">This text goes on. Scroll in it to read the rest.</p>}
    </>
  );
}
