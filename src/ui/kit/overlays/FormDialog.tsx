import { createContext, use, useId, type ReactNode } from "react";
import { Button } from "../controls/Button.tsx";
import { Form } from "../fields/Form.tsx";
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

const FormIdContext = createContext("");

export function FormDialog({ submitLabel, onClose, children, ...dialog }: FormDialogProps) {
  const formId = useId();
  return (
    <Dialog
      {...dialog}
      onClose={onClose}
      buttons={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button kind="primary" type="submit" form={formId}>
            {submitLabel}
          </Button>
        </>
      }
    >
      <FormIdContext value={formId}>{children}</FormIdContext>
    </Dialog>
  );
}

/** The fields of a `FormDialog`, whose buttons stand outside of them. */
export function DialogForm({ onSubmit, children }: { onSubmit: () => unknown; children: ReactNode }) {
  return (
    <Form id={use(FormIdContext)} className="flex flex-col gap-4" onSubmit={onSubmit}>
      {children}
    </Form>
  );
}
