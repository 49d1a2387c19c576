import { X } from "lucide-react";
import { useEffect, useRef, useState, type FocusEvent, type MouseEvent } from "react";
import { classes } from "../classes.ts";
import { Button } from "../controls/Button.tsx";
import { IconButton } from "../controls/IconButton.tsx";
import { useServiceState } from "../hooks/use-service-state.ts";
import { isTextField } from "../is-text-field.ts";
import { StatusDot } from "../signs/StatusDot.tsx";
import { SurroundingOverlayContext } from "./overlay-layer.ts";
import { removeToast, toasts, type Toast } from "./show-toast.ts";

const toastLayer = { layer: "z-toast" };

/** Part of `KitRoot`. The toasts stand above the element with the class `toast-base`, the composer. */
export function Toasts() {
  const shown = useServiceState(toasts);
  const focusedBefore = useRef<Element | null>(null);

  useEffect(() => {
    addEventListener("keydown", undoByKey);
    return () => removeEventListener("keydown", undoByKey);
  }, []);

  function onFocus({ currentTarget, relatedTarget }: FocusEvent) {
    if (!currentTarget.contains(relatedTarget)) focusedBefore.current = relatedTarget;
  }

  function close(id: number) {
    removeToast(id);
    if (focusedBefore.current instanceof HTMLElement) focusedBefore.current.focus();
    focusedBefore.current = null;
  }

  return (
    <SurroundingOverlayContext value={toastLayer}>
      <div
        data-toasts
        aria-live="polite"
        onFocus={onFocus}
        className={classes(
          "pointer-events-none fixed z-toast flex flex-col items-center gap-2 px-3",
          // The browser looks for its place whenever anything on the page changes.
          shown.length > 0 && "above-toast-base",
          // A menu that the owner opens beside them lies above them.
          "in-[body:has(>[data-radix-popper-content-wrapper]>[role=menu])]:z-menu",
        )}
      >
        {shown.map((toast) => (
          <ToastCard key={toast.id} toast={toast} onClose={() => close(toast.id)} />
        ))}
      </div>
    </SurroundingOverlayContext>
  );
}

/** With the keyboard alone, the button is too far away for the seconds that it shows. */
function undoByKey(event: KeyboardEvent): void {
  const isUndo = event.key === "z" && (event.ctrlKey || event.metaKey) && !event.defaultPrevented && !isTextField(event.target);
  const last = isUndo ? toasts.getState().findLast(({ undo }) => undo) : undefined;
  if (!last?.undo) return;
  event.preventDefault();
  removeToast(last.id);
  last.undo();
}

/** The text field keeps it: else a list that closes there would pull the toast from under the pointer. */
function keepFocus(event: MouseEvent): void {
  event.preventDefault();
}

function ToastCard({ toast, onClose }: { toast: Toast; onClose: () => void }) {
  const { id, text, tone, undo, undoLabel = "Undo" } = toast;
  const [isHeld, setIsHeld] = useState(false);
  const duration = undo || tone === "failed" ? 10_000 : 5_000;

  useEffect(() => {
    if (isHeld) return;
    const timer = setTimeout(() => removeToast(id), duration);
    return () => clearTimeout(timer);
  }, [isHeld, id, duration]);

  return (
    <div
      data-overlay
      data-tone={tone}
      onPointerEnter={() => setIsHeld(true)}
      onPointerLeave={() => setIsHeld(false)}
      onFocus={() => setIsHeld(true)}
      onBlur={() => setIsHeld(false)}
      className="pointer-events-auto flex max-w-[min(520px,100%)] animate-dialog items-center gap-2 rounded-control border border-line-strong bg-hover py-1 pr-1 pl-3 shadow-menu"
    >
      <StatusDot />
      <p className="min-w-0 py-1 pr-1 wrap-anywhere">{text}</p>
      {undo && (
        <Button
          size="small"
          onMouseDown={keepFocus}
          onClick={() => {
            onClose();
            undo();
          }}
        >
          {undoLabel}
        </Button>
      )}
      <IconButton icon={X} label="Dismiss" onMouseDown={keepFocus} onClick={onClose} />
    </div>
  );
}
