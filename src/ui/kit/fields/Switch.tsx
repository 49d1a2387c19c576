/*
 * Draws a label, perhaps with a hint below, and a switch at the end of the row. The parent holds
 * the state: Radix reports the wanted one through `onChange`, and the thumb moves once `isOn`
 * follows.
 */
import * as Radix from "radix-ui/switch";
import { useId } from "react";

interface SwitchProps {
  label: string;
  hint?: string;
  isOn: boolean;
  onChange: (isOn: boolean) => void;
  isDisabled?: boolean;
}

/** A row of settings: takes effect at once, where a `Checkbox` waits for a button. */
export function Switch({ label, hint, isOn, onChange, isDisabled }: SwitchProps) {
  // One id serves two ties: the label's to the switch, so that a click on the words flips it, and,
  // with "-hint" added, the description's. Without a hint, nothing is referred to.
  const id = useId();
  return (
    <div className="flex min-h-row items-center gap-4 py-1 has-disabled:opacity-40">
      <div className="min-w-0 flex-1">
        <label htmlFor={id} className="select-none">
          {label}
        </label>
        {hint && (
          <p id={`${id}-hint`} className="text-soft">
            {hint}
          </p>
        )}
      </div>
      <Radix.Root
        id={id}
        aria-describedby={hint && `${id}-hint`}
        checked={isOn}
        onCheckedChange={onChange}
        disabled={isDisabled}
        className="touch-target flex h-[18px] w-8 shrink-0 items-center rounded-full border border-line-strong bg-press px-0.5 transition-colors hover:border-faint data-[state=checked]:border-accent data-[state=checked]:bg-accent"
      >
        <Radix.Thumb className="size-3 rounded-full bg-soft transition-transform data-[state=checked]:translate-x-3.5 data-[state=checked]:bg-on-accent" />
      </Radix.Root>
    </div>
  );
}
