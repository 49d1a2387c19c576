/*
 * Draws a one-line text field whose text the parent holds, with room on the left for an icon.
 * `className` goes to the frame around it, not to the input.
 */
import type { LucideIcon } from "lucide-react";
import type { ComponentProps } from "react";
import { classes } from "../classes.ts";
import { fieldLook, useFieldLink } from "./field-context.ts";

interface TextInputProps extends Omit<ComponentProps<"input">, "value" | "onChange"> {
  value: string;
  onChange: (value: string) => void;
  icon?: LucideIcon;
}

export function TextInput({ value, onChange, icon: Icon, className, ...rest }: TextInputProps) {
  // Spread before the caller's own props, so an `id` given directly wins over the one from
  // `Field`.
  const link = useFieldLink();
  return (
    <span className={classes("relative flex min-w-0", className)}>
      {Icon && <Icon aria-hidden className="pointer-events-none absolute left-2.5 h-full text-soft" />}
      <input
        type="text"
        dir="auto"
        {...link}
        {...rest}
        value={value}
        onChange={(event) => onChange(event.currentTarget.value)}
        className={classes(fieldLook, "h-control w-full min-w-0 pr-2.5", Icon ? "pl-8" : "pl-2.5")}
      />
    </span>
  );
}
