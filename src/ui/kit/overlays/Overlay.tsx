import { X } from "lucide-react";
import * as Dialog from "radix-ui/dialog";
import { useRef, type ReactNode, type SyntheticEvent } from "react";
import { classes } from "../classes.ts";
import { IconButton } from "../controls/IconButton.tsx";
import { useBackCloses } from "../hooks/use-back-closes.ts";
import { SurroundingOverlayContext } from "./overlay-layer.ts";

type TextField = HTMLInputElement | HTMLTextAreaElement;

interface OverlayProps {
  isOpen: boolean;
  onClose: () => void;
  title: string;
  layer: "z-sheet" | "z-dialog";
  /** Only its buttons and Escape close it, not a click beside it. */
  asksForAnswer?: boolean;
  /** Where it stands and how it comes in. */
  className: string;
  children: ReactNode;
}

/** What sheets and dialogs share: the darkened page, the title, the caught focus and its return. */
export function Overlay({ isOpen, onClose, title, layer, asksForAnswer = false, className, children }: OverlayProps) {
  /** It is still there while it fades: a second click or Enter would confirm or save once more. */
  const dropWhileClosing = (event: SyntheticEvent) => {
    if (isOpen) return;
    event.preventDefault();
    event.stopPropagation();
  };
  const focusedBefore = useRef<Element | null>(null);
  /** Where the owner has written. A short field outside of a form only searches. */
  const written = useRef(new Set<TextField>());
  const holdsWork = () => [...written.current].some(({ isConnected, value }) => isConnected && value);
  useBackCloses(isOpen, onClose);
  return (
    <Dialog.Root open={isOpen} onOpenChange={(open) => open || onClose()}>
      <Dialog.Portal>
        <Dialog.Overlay className={classes(layer, "fixed inset-0 animate-fade bg-scrim data-[state=closed]:animate-fade-out")} />
        <Dialog.Content
          data-overlay
          onClickCapture={dropWhileClosing}
          onSubmitCapture={dropWhileClosing}
          onInput={({ target }) => {
            if (isField(target) && (target.form || target.type === "textarea")) written.current.add(target);
          }}
          onOpenAutoFocus={() => {
            focusedBefore.current = document.activeElement;
            written.current.clear();
          }}
          onCloseAutoFocus={(event) => {
            event.preventDefault();
            if (focusedBefore.current instanceof HTMLElement) focusedBefore.current.focus();
          }}
          // Neither a click that went astray nor a single key throws away what he has written.
          onInteractOutside={(event) => {
            if (asksForAnswer || holdsWork() || isInToast(event.target)) event.preventDefault();
          }}
          onEscapeKeyDown={(event) => {
            const overlay = event.target instanceof HTMLTextAreaElement && event.target.closest<HTMLElement>("[data-overlay]");
            if (!overlay || !holdsWork()) return;
            event.preventDefault();
            overlay.focus();
          }}
          className={classes(
            layer,
            "fixed flex flex-col border-line-strong/80 bg-raised shadow-dialog outline-none",
            "data-[state=closed]:animate-fade-out",
            className,
          )}
        >
          <SurroundingOverlayContext value={{ layer, close: onClose }}>
            <Dialog.Title className="shrink-0 truncate py-3 pr-12 pl-4 text-title font-semibold">{title}</Dialog.Title>
            {children}
            {/* Last, so that the focus first goes to what the owner came for. */}
            {!asksForAnswer && (
              <Dialog.Close asChild>
                <IconButton icon={X} label="Close" className="absolute! top-2.25 right-2.5 pointer-coarse:top-0.25 pointer-coarse:right-0.5" />
              </Dialog.Close>
            )}
          </SurroundingOverlayContext>
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

function isField(target: EventTarget): target is TextField {
  return target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement;
}

function isInToast(target: EventTarget | null): boolean {
  // A toast's button has already taken the toast away when its click arrives here.
  return target instanceof Element && (!target.isConnected || target.closest("[data-toasts]") !== null);
}
