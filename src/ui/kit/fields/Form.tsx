import type { ComponentProps, KeyboardEvent } from "react";
import { FormRunContext, useOneRun } from "../hooks/use-one-run.ts";

interface FormProps extends Omit<ComponentProps<"form">, "onSubmit"> {
  /** Where it gives back its promise, Enter pressed twice submits once, and the submit button is busy until then. */
  onSubmit: () => unknown;
}

export function Form({ onSubmit, ...rest }: FormProps) {
  const { isRunning, start } = useOneRun(onSubmit);
  return (
    <FormRunContext value={isRunning}>
      <form
        {...rest}
        onSubmit={(event) => {
          event.preventDefault();
          // React tells it also of a form in a popover or dialog that this one opens.
          if (event.target === event.currentTarget) start();
        }}
      />
    </FormRunContext>
  );
}

/** For a field of several lines whose text is mostly short. With Shift, Enter still begins a new line. */
export function submitOnEnter(event: KeyboardEvent<HTMLTextAreaElement>): void {
  if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
  event.preventDefault();
  event.currentTarget.form?.requestSubmit();
}
