import { Suspense, useEffect, useMemo } from "react";
import { composerDraft } from "#conversation/session/composer-draft.ts";
import { chatStore, messagesIn } from "#conversation/session/chat-store.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { lazyPart } from "../../kit/lazy-part.ts";
import { closeSecureBlock, forgetAnswer, isOnScreen, openSecureBlock, secureBlock } from "./secure-block.ts";
import { secretInDraft } from "./secret-in-draft.ts";
import type { TypedSecretDetection } from "./typed-secret.ts";

const SecureBlockCard = lazyPart(() => import("./SecureBlockCard.tsx").then((module) => module.SecureBlockCard));

const looksLike: Record<TypedSecretDetection["mode"], string> = {
  api_key: "That looks like an API key.",
  login: "That looks like a password.",
  "2fa": "That looks like a one-time code.",
};

interface SecureBlockProps {
  /** Sends what stands in the composer, with a note for the model. */
  onSend: (note: string) => void;
}

/** Above the composer: offers the vault for a secret that is being typed, and takes it there. */
export function SecureBlock({ onSend }: SecureBlockProps) {
  const block = useServiceState(secureBlock);
  const text = useServiceState(composerDraft, (draft) => draft.text);
  // What he saves there belongs to the company of its chat.
  const isElsewhere = useServiceState(chatStore, ({ activeSessionId }) => block !== null && !isOnScreen(block, activeSessionId));
  const since = isElsewhere ? undefined : block?.awaitsCodeSince;
  const detection = useMemo(() => secretInDraft(text, since !== undefined), [text, since]);
  // An answer that asks for nothing more tells that he is in.
  const isPast = useServiceState(chatStore, ({ activeSessionId }) => {
    const { role, isStreaming, timestamp = 0, asksToSignIn } = messagesIn(activeSessionId).at(-1) ?? {};
    return since !== undefined && role === "assistant" && !isStreaming && timestamp > since && !asksToSignIn;
  });
  useEffect(() => {
    if (isPast) closeSecureBlock();
  }, [isPast]);
  const hasSecret = detection !== null;
  useEffect(() => {
    if (!hasSecret || isElsewhere) forgetAnswer();
  }, [hasSecret, isElsewhere]);

  const offer = detection && (
    // It takes no room, so that nothing moves under the owner's eyes while he types.
    <div className="relative z-1 -mb-2 h-0">
      <div className="absolute inset-x-0 bottom-2 flex animate-fade items-center gap-2 rounded-control border border-line-strong bg-hover py-1 pr-1.5 pl-3 shadow-menu">
        <output className="min-w-0 flex-1">
          {looksLike[detection.mode]}
        </output>
        <Button size="small" onClick={() => openSecureBlock(detection.mode, detection)}>
          {detection.mode === "2fa" ? "Type it into the page" : "Keep it in the vault"}
        </Button>
      </div>
    </div>
  );
  if (!block) return offer;
  return (
    <>
      {isElsewhere && offer}
      <Suspense fallback={!isElsewhere && offer}>
        <SecureBlockCard key={block.number} block={block} isHidden={isElsewhere} onSend={onSend} />
      </Suspense>
    </>
  );
}
