/*
 * Shows where a page is and turns buttons and typing into calls to its parent; it loads nothing
 * itself. The address field has two states: with `typed` null it follows `page.url`, and from the
 * first keystroke it holds a draft that the page's news can't overwrite. Submitting, Escape or
 * leaving the field ends the draft. Whether a button is enabled, and whether Stop or Reload is
 * there, comes from `page` alone.
 */
import { ArrowLeft, ArrowRight, RotateCw, X } from "lucide-react";
import { useLayoutEffect, useRef, useState, type ReactNode, type Ref } from "react";
import { shownAddress } from "#common/net/shown-address.ts";
import type { DockedViewState } from "#common/operations/docked-view-operations.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { ProgressBar } from "../../kit/signs/ProgressBar.tsx";

interface BrowserToolbarProps {
  addressRef?: Ref<HTMLInputElement>;
  /** What can be typed as an address. */
  addressLabel?: string;
  page: DockedViewState;
  onAddress: (typed: string) => void;
  onTravel: (step: "goBack" | "goForward" | "reload" | "stop") => void;
  /** At the right of the address. */
  children: ReactNode;
}

export function BrowserToolbar({ addressRef, addressLabel = "Address or search", page, onAddress, onTravel, children }: BrowserToolbarProps) {
  /** Null while the field shows where the page is. */
  const [typed, setTyped] = useState<string | null>(null);
  // A blank page counts as no address, which leaves the placeholder visible and turns Reload off.
  const address = page.url === "about:blank" ? "" : shownAddress(page.url);
  const form = useRef<HTMLFormElement>(null);

  useLayoutEffect(() => {
    // Pressed until it leads no further, an arrow would leave the focus on nothing.
    if (form.current?.querySelector(":disabled:focus")) form.current.querySelector<HTMLElement>("button:enabled")?.focus();
  }, [page.canGoBack, page.canGoForward]);

  return (
    <Form
      ref={form}
      className="@container yields-to-keyboard relative flex shrink-0 items-center gap-1 border-b border-line px-2 py-1.5"
      onSubmit={() => {
        // Enter without a draft sends the shown address again. An emptied field is a draft too: ""
        // isn't null, so it doesn't fall back to the address, and the next line stops it.
        const wanted = typed ?? address;
        if (!wanted.trim()) return;
        // The draft ends before the parent is told, so the field follows the page again and shows
        // the address that the parent sets.
        setTyped(null);
        onAddress(wanted);
      }}
    >
      <IconButton icon={ArrowLeft} label="Back" disabled={!page.canGoBack} onClick={() => onTravel("goBack")} />
      <IconButton
        icon={ArrowRight}
        label="Forward"
        disabled={!page.canGoForward}
        onClick={() => onTravel("goForward")}
        // On a phone the address needs the room.
        className="@max-[26rem]:disabled:hidden"
      />
      {page.isLoading ? (
        <IconButton icon={X} label="Stop loading" onClick={() => onTravel("stop")} />
      ) : (
        <IconButton icon={RotateCw} label="Reload" disabled={!address} onClick={() => onTravel("reload")} />
      )}
      <TextInput
        ref={addressRef}
        className="flex-1"
        aria-label={addressLabel}
        placeholder={addressLabel}
        inputMode="url"
        autoComplete="off"
        autoCapitalize="off"
        spellCheck={false}
        value={typed ?? address}
        onChange={setTyped}
        onFocus={(event) => {
          // The first focus selects the whole address, so that typing replaces it. Coming back
          // from another window to a draft leaves the selection alone, or the next key would wipe
          // what was typed.
          if (typed === null) event.currentTarget.select();
        }}
        onBlur={(event) => {
          // In another window, the owner may be looking up the rest.
          if (document.activeElement !== event.currentTarget) setTyped(null);
        }}
        onKeyDown={(event) => {
          // Drops the draft but keeps the focus, so the field shows the page's address again.
          if (event.key === "Escape") setTyped(null);
        }}
      />
      {children}
      {page.isLoading && (
        <div className="absolute inset-x-0 -bottom-px">
          <ProgressBar label="Loading the page" value={null} />
        </div>
      )}
    </Form>
  );
}
