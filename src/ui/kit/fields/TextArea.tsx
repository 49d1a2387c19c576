import type { ComponentProps } from "react";
import { classes } from "../classes.ts";
import { fieldLook, useFieldLink } from "./field-context.ts";

interface TextAreaProps extends Omit<ComponentProps<"textarea">, "value" | "onChange"> {
  value: string;
  onChange: (value: string) => void;
}

/** Grows with its text from `rows` lines to about a dozen, then scrolls. */
export function TextArea({ value, onChange, rows = 3, className, ...rest }: TextAreaProps) {
  const link = useFieldLink();
  return (
    <textarea
      dir="auto"
      {...link}
      {...rest}
      rows={rows}
      value={value}
      onChange={(event) => onChange(event.currentTarget.value)}
      // Where a field can size itself by its text, `rows` no longer counts.
      style={{ minHeight: `calc(${rows - 1}lh + var(--spacing-control))` }}
      className={classes(fieldLook, "field-sizing-content max-h-[calc(11lh+var(--spacing-control))] w-full resize-none px-2.5 py-[calc((var(--spacing-control)-1lh)/2-1px)]", className)}
    />
  );
}
