/*
 * Draws a box with its label, and leaves the state to the parent: a click is reported through
 * `onChange`, and the tick changes once `isChecked` comes back changed. Radix can also report a
 * third, undecided state, which is handed on as false.
 */
import { Check } from "lucide-react";
import * as Radix from "radix-ui/checkbox";
import { useId } from "react";

interface CheckboxProps {
  label: string;
  isChecked: boolean;
  onChange: (isChecked: boolean) => void;
  isDisabled?: boolean;
}

export function Checkbox({ label, isChecked, onChange, isDisabled }: CheckboxProps) {
  // Ties the label to the box, so that a click on the words toggles it too. It differs for each
  // checkbox on the page.
  const id = useId();
  return (
    <span className="flex min-h-control items-center gap-2 has-disabled:opacity-40">
      <Radix.Root
        id={id}
        checked={isChecked}
        onCheckedChange={(next) => onChange(next === true)}
        disabled={isDisabled}
        className="touch-target grid size-4 shrink-0 place-items-center rounded-[4px] border border-faint bg-window text-on-accent transition-colors hover:border-soft data-[state=checked]:border-accent data-[state=checked]:bg-accent"
      >
        <Radix.Indicator>
          <Check aria-hidden strokeWidth={3} className="size-3" />
        </Radix.Indicator>
      </Radix.Root>
      <label htmlFor={id} className="select-none">
        {label}
      </label>
    </span>
  );
}
