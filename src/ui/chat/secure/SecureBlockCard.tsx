import { X } from "lucide-react";
import { useEffect, useLayoutEffect, useRef } from "react";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { focusComposer } from "../composer/focus-composer.ts";
import { CodeForm } from "./CodeForm.tsx";
import { closeSecureBlock, noteFormShown, type OpenSecureBlock } from "./secure-block.ts";
import { SecretForm } from "./SecretForm.tsx";

const titles: Record<OpenSecureBlock["mode"], string> = {
  api_key: "Save an API key",
  login: "Save a login",
  "2fa": "Enter a one-time code",
};

interface SecureBlockCardProps {
  block: OpenSecureBlock;
  /** Another chat is on screen. What is filled in stays for this one. */
  isHidden: boolean;
  /** Sends what stands in the composer, with a note for the model. */
  onSend: (note: string) => void;
}

/** Takes secrets past the model: into the vault, or straight into the page. */
export function SecureBlockCard({ block, isHidden, onSend }: SecureBlockCardProps) {
  const { number, mode, isHoldingBack } = block;
  const card = useRef<HTMLDivElement>(null);

  useEffect(() => noteFormShown(number), [number]);

  useEffect(() => {
    // Whoever pressed Enter may mean to send after all, with the next one.
    if (isHoldingBack) return;
    const fields = [...(card.current?.querySelectorAll("input") ?? [])];
    (fields.find(({ value }) => !value) ?? fields.at(-1))?.focus();
  }, [isHoldingBack]);

  useLayoutEffect(() => () => {
    if (card.current?.contains(document.activeElement)) focusComposer();
  }, []);

  useEffect(() => {
    // Also from the text field below, where the focus stays while a message is held back.
    const element = card.current?.parentElement;
    const closeByEscape = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || event.defaultPrevented || card.current?.hidden) return;
      event.preventDefault();
      closeSecureBlock();
    };
    element?.addEventListener("keydown", closeByEscape);
    return () => element?.removeEventListener("keydown", closeByEscape);
  }, []);

  return (
    <div
      ref={card}
      hidden={isHidden}
      role="alertdialog"
      aria-label={titles[mode]}
      className="flex animate-fade flex-col gap-2 rounded-dialog border border-line-strong bg-raised p-3"
    >
      <header className="flex items-center gap-2">
        <h2 className="min-w-0 flex-1 font-semibold">{titles[mode]}</h2>
        <IconButton icon={X} label="Close" size="small" onClick={closeSecureBlock} />
      </header>
      {mode === "2fa" ? <CodeForm typed={block.detection?.secret ?? ""} /> : <SecretForm mode={mode} block={block} onSend={onSend} onClose={closeSecureBlock} />}
    </div>
  );
}
