/*
 * Shows options side by side as a radio group of which the parent holds the chosen value. Radix
 * reports a plain string, which can be taken for a `Value` because the items get their values from
 * `options`.
 */
import type { LucideIcon } from "lucide-react";
import * as RadioGroup from "radix-ui/radio-group";
import { useFieldLink } from "./field-context.ts";

interface SegmentedControlProps<Value extends string> {
  label: string;
  /**
   * Each `value` is also the React key, so no two options may share one.
   */
  options: readonly { value: Value; label: string; icon?: LucideIcon }[];
  value: Value;
  onChange: (value: Value) => void;
}

/** One of a few, all in sight. From five on take a `Select`. */
export function SegmentedControl<Value extends string>({ label, options, value, onChange }: SegmentedControlProps<Value>) {
  // Empty outside a `Field`. Inside one, it brings the id and the note, while `label` still names
  // the group for screen readers.
  const link = useFieldLink();
  return (
    <RadioGroup.Root
      {...link}
      aria-label={label}
      orientation="horizontal"
      value={value}
      onValueChange={(next) => onChange(next as Value)}
      className="inline-flex h-control w-fit rounded-control border border-line bg-window p-0.5"
    >
      {options.map(({ value: option, label: name, icon: Icon }) => (
        <RadioGroup.Item
          key={option}
          value={option}
          className="touch-target flex items-center gap-1.5 rounded-[6px] px-2.5 font-medium whitespace-nowrap text-soft transition-colors select-none hover:text-strong data-[state=checked]:bg-press data-[state=checked]:text-accent"
        >
          {Icon && <Icon aria-hidden className="size-3.5" />}
          {name}
        </RadioGroup.Item>
      ))}
    </RadioGroup.Root>
  );
}
