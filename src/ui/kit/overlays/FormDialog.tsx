import { createContext, use, useId, type ReactNode } from "react";
import { Button } from "../controls/Button.tsx";
import { Form } from "../fields/Form.tsx";
import { useOneRun } from "../hooks/use-one-run.ts";
import { Dialog } from "./Dialog.tsx";

interface FormDialogProps {
  isOpen: boolean;
  onClose: () => void;
  title: string;
  /** The action itself, not "OK". */
  submitLabel: string;
  /** A component around a `DialogForm`: what it holds begins afresh with every opening. */
  children: ReactNode;
}

const DialogFormContext = createContext({ id: "", submit: (onSubmit: () => unknown): void => void onSubmit() });

export function FormDialog({ submitLabel, onClose, children, ...dialog }: FormDialogProps) {
  const id = useId();
  const { isRunning, start: submit } = useOneRun((onSubmit: () => unknown) => onSubmit());
  return (
    <Dialog
      {...dialog}
      onClose={onClose}
      buttons={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button kind="primary" type="submit" form={id} isBusy={isRunning}>
            {submitLabel}
          </Button>
        </>
      }
    >
      <DialogFormContext value={{ id, submit }}>{children}</DialogFormContext>
    </Dialog>
  );
}

/** The fields of a `FormDialog`, whose buttons stand outside of them. */
export function DialogForm({ onSubmit, children }: { onSubmit: () => unknown; children: ReactNode }) {
  const { id, submit } = use(DialogFormContext);
  return (
    <Form id={id} className="flex flex-col gap-4" onSubmit={() => submit(onSubmit)}>
      {children}
    </Form>
  );
}
