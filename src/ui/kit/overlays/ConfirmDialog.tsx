/*
 * Puts a yes-or-no question before the owner. No open state is kept here: both buttons end in
 * `onClose`, and the dialog goes away once the caller turns `isOpen` false. `asksForAnswer` makes
 * the `Overlay` ignore clicks beside it and leave out its corner button, so a stray click can't
 * stand for an answer.
 */
import * as Radix from "radix-ui/dialog";
import { Button } from "../controls/Button.tsx";
import { Overlay } from "./Overlay.tsx";

interface ConfirmDialogProps {
  isOpen: boolean;
  /** The question: "Delete this conversation?" */
  title: string;
  /** What happens then, and whether it can be undone. */
  text: string;
  /** The action itself, not "OK": "Delete". */
  confirmLabel: string;
  isDangerous?: boolean;
  onConfirm: () => void;
  onClose: () => void;
}

export function ConfirmDialog({ isOpen, title, text, confirmLabel, isDangerous, onConfirm, onClose }: ConfirmDialogProps) {
  return (
    <Overlay
      isOpen={isOpen}
      onClose={onClose}
      title={title}
      layer="z-dialog"
      asksForAnswer
      className="inset-0 m-auto h-fit w-[calc(100vw-24px)] max-w-[400px] animate-dialog rounded-dialog border"
    >
      <Radix.Description className="-mt-1 px-4 wrap-anywhere whitespace-pre-line text-soft">{text}</Radix.Description>
      <footer className="flex flex-wrap justify-end gap-2 p-4 pt-5">
        <Button onClick={onClose}>Cancel</Button>
        <Button
          kind={isDangerous ? "danger" : "primary"}
          onClick={() => {
            // Not awaited: the dialog closes at once even if the action goes on in a promise. If
            // this throws, `onClose` isn't reached and the question stays open.
            onConfirm();
            onClose();
          }}
        >
          {confirmLabel}
        </Button>
      </footer>
    </Overlay>
  );
}
