import { useId, type ReactNode } from "react";
import { FieldContext } from "./field-context.ts";

interface FieldProps {
  label: string;
  /** What the owner should know before filling it in. */
  hint?: string;
  /** What is wrong and how to put it right; takes the hint's place. */
  error?: string | null;
  /** One control. */
  children: ReactNode;
}

export function Field({ label, hint, error, children }: FieldProps) {
  const id = useId();
  const note = error || hint;
  return (
    <div className="flex min-w-0 flex-col gap-1">
      <label htmlFor={id} className="font-medium">
        {label}
      </label>
      <FieldContext
        value={{ id, "aria-describedby": note ? `${id}-note` : undefined, "aria-invalid": error ? true : undefined }}
      >
        {children}
      </FieldContext>
      {note && (
        <p id={`${id}-note`} role={error ? "alert" : undefined} className={error ? "text-failed" : "text-soft"}>
          {note}
        </p>
      )}
    </div>
  );
}
