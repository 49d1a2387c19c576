import { useEffect, useEffectEvent, useLayoutEffect, useRef, type ClipboardEvent, type KeyboardEvent } from "react";
import { changeDraft, composerDraft, noteMoved, notePaste } from "#conversation/session/composer-draft.ts";
import { laterPart } from "#platform/later-part.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { classes } from "../../kit/classes.ts";
import { useChatBot } from "../../frame/use-chat-bot.ts";
import { isTextPasted } from "../../kit/fields/is-text-pasted.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { ingestLater } from "../attachments/ingest-later.ts";
import { composerHeight } from "./composer-height.ts";
import { composerFieldId } from "./focus-composer.ts";
import { composerTokenAt, replaceComposerToken, suggestionListId, type ComposerSuggestion } from "./suggestions/composer-token.ts";
import type { ComposerSuggestions } from "./suggestions/use-composer-suggestions.ts";

const diagnostics = laterPart(() => import("./context/attach-diagnostics.ts"));

/** More characters than fit into the highest field. To measure them anew for each letter would slow the typing down. */
const certainlyFull = 10_000;

interface ComposerFieldProps {
  suggestions: ComposerSuggestions;
  onPick: (suggestion: ComposerSuggestion) => void;
  onSend: () => void;
}

/** The text lives in the field itself: drawn anew by React, a long one would lag behind the keys. */
export function ComposerField({ suggestions, onPick, onSend }: ComposerFieldProps) {
  const field = useRef<HTMLTextAreaElement>(null);
  const isFull = useServiceState(composerDraft, ({ text }) => text.length > certainlyFull);
  const height = useServiceState(composerHeight);
  const bot = useChatBot();
  const botName = useServiceState(directPlatformRelay)?.name ?? bot?.name ?? BrandConfig.assistantName;
  const { rows, selectedIndex, select, follow, close } = suggestions;
  const isListOpen = rows.length > 0;

  useLayoutEffect(() => {
    const showDraft = () => {
      if (field.current) showText(field.current, composerDraft.getState().text);
    };
    showDraft();
    return composerDraft.subscribe(showDraft);
  }, []);

  const closeList = useEffectEvent((event: globalThis.KeyboardEvent) => {
    if (event.key !== "Escape" || event.isComposing || !isListOpen) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    close();
  });
  useEffect(() => {
    // Stands before the panel's listener, for which the key means to stop the agent.
    const onKeyDown = (event: globalThis.KeyboardEvent) => closeList(event);
    addEventListener("keydown", onKeyDown, { capture: true });
    return () => removeEventListener("keydown", onKeyDown, { capture: true });
  }, []);

  function onKeyDown(event: KeyboardEvent) {
    const { key, shiftKey, nativeEvent } = event;
    // While an input method is open, keys choose words. Some browsers tell so only by this code.
    if (nativeEvent.isComposing || nativeEvent.keyCode === 229) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[key];
    if (isListOpen && step) {
      event.preventDefault();
      return select((selectedIndex + step + rows.length) % rows.length);
    }
    const picked = rows[selectedIndex] ?? rows[0];
    if (picked && !shiftKey && (key === "Tab" || key === "Enter")) {
      event.preventDefault();
      return onPick(picked);
    }
    if (key !== "Enter" || shiftKey) return;
    event.preventDefault();
    onSend();
  }

  function onPaste(event: ClipboardEvent) {
    const { files } = event.clipboardData;
    const isText = isTextPasted(event.clipboardData);
    const text = event.clipboardData.getData("text/plain");
    if (isText && !diagnostics.now?.attachDiagnostics(text)) return notePaste(text);
    if (!isText && files.length === 0) return;
    event.preventDefault();
    if (!isText) ingestLater([...files]);
  }

  return (
    <textarea
      ref={field}
      id={composerFieldId}
      aria-label={`Message to ${botName}`}
      aria-autocomplete="list"
      aria-controls={isListOpen ? suggestionListId : undefined}
      aria-activedescendant={isListOpen ? `${suggestionListId}-${selectedIndex}` : undefined}
      placeholder={`Message ${botName}`}
      dir="auto"
      enterKeyHint="send"
      rows={1}
      onChange={({ currentTarget: { value, selectionStart } }) => {
        changeDraft(() => ({ text: value }));
        follow(value, selectionStart);
      }}
      // The cursor has left the word that the list is about.
      onSelect={({ currentTarget: { value, selectionStart } }) => isListOpen && follow(value, selectionStart)}
      onBlur={close}
      onKeyDown={onKeyDown}
      onCut={({ currentTarget }) => noteMoved(currentTarget)}
      onCopy={({ currentTarget }) => noteMoved(currentTarget)}
      onDragStart={({ currentTarget }) => noteMoved(currentTarget)}
      onPaste={onPaste}
      onDrop={({ dataTransfer }) => notePaste(dataTransfer.getData("text/plain"))}
      style={height === null ? undefined : { height, maxHeight: "none" }}
      className={classes(
        "block max-h-[40dvh] min-h-[52px] w-full resize-none bg-transparent px-4 pt-3.5 pb-2 text-chat outline-none pointer-coarse:text-field",
        isFull ? "h-[40dvh]" : "field-sizing-content",
      )}
    />
  );
}

/** Typed rather than set: else undo would bring back pieces of texts that are long gone. */
function showText(field: HTMLTextAreaElement, text: string): void {
  if (field.value === text) return;
  if (document.activeElement === field && text.length <= certainlyFull) {
    field.select();
    document.execCommand?.(text ? "insertText" : "delete", false, text);
  }
  if (field.value !== text) field.value = text;
}

/** A keyboard on the screen has no Shift with Enter. */
export function breakLine(): void {
  document.getElementById(composerFieldId)?.focus();
  document.execCommand("insertText", false, "\n");
}

/** Puts the chosen token in place of the one at the cursor, behind which the owner writes on. False without one. */
export function completeToken(chosen: string): boolean {
  const field = document.getElementById(composerFieldId);
  if (!(field instanceof HTMLTextAreaElement)) return false;
  const token = composerTokenAt(field.value, field.selectionStart);
  if (!token) return false;
  const { nextText, nextCursor } = replaceComposerToken(field.value, token, chosen);
  changeDraft(() => ({ text: nextText }));
  field.focus();
  field.setSelectionRange(nextCursor, nextCursor);
  return true;
}
