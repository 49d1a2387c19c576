import { Minus, Plus } from "lucide-react";
import { useState, type KeyboardEvent } from "react";
import { typedAmount } from "#common/text/typed-number.ts";
import { classes } from "../classes.ts";
import { fieldLook, useFieldLink } from "./field-context.ts";

interface NumberInputProps {
  value: number;
  onChange: (value: number) => void;
  min: number;
  max: number;
  step?: number;
  /** Stands after the figure: "GB", "minutes". */
  unit?: string;
  /** Comes back when the owner empties the field, or types a 0 that can't be. Without it, the value before does. */
  usual?: number;
}

/** Only ever hands over a number within its bounds; what is typed half-way stays in the field. */
export function NumberInput({ value, onChange, min, max, step = 1, unit, usual }: NumberInputProps) {
  const link = useFieldLink();
  const [draft, setDraft] = useState<string | null>(null);

  function moveBy(steps: number) {
    setDraft(null);
    // Decimal steps would otherwise leave 0.30000000000000004.
    onChange(Number(clamp(value + steps * step).toFixed(6)));
  }

  function type(text: string) {
    setDraft(text);
    const typed = readNumber(text, step);
    if (typed !== null && typed === clamp(typed)) onChange(typed);
  }

  function finish() {
    if (draft === null) return;
    const typed = readNumber(draft, step);
    const isNothing = typed === null || (typed === 0 && min > 0);
    const next = isNothing && usual !== undefined ? usual : typed;
    if (next !== null) onChange(clamp(next));
    setDraft(null);
  }

  function clamp(number: number): number {
    return Math.min(max, Math.max(min, number));
  }

  function onKeyDown(event: KeyboardEvent) {
    if (event.key === "Enter") finish();
    if (event.key !== "ArrowUp" && event.key !== "ArrowDown") return;
    event.preventDefault();
    moveBy((event.key === "ArrowUp" ? 1 : -1) * (event.shiftKey ? 10 : 1));
  }

  return (
    <span className={classes(fieldLook, "flex h-control w-fit items-center p-px")}>
      <StepButton icon={Minus} label="Less" isDisabled={value <= min} onPress={() => moveBy(-1)} />
      <input
        type="text"
        inputMode="decimal"
        role="spinbutton"
        aria-valuenow={value}
        aria-valuemin={min}
        aria-valuemax={max}
        autoComplete="off"
        {...link}
        value={draft ?? String(value)}
        onChange={(event) => type(event.currentTarget.value)}
        onBlur={finish}
        onKeyDown={onKeyDown}
        style={{ width: `${Math.max(String(min).length, String(max).length, 2) + 1}ch` }}
        className="bg-transparent text-center tabular-nums outline-none"
      />
      {unit && <span className="pr-1.5 text-soft">{unit}</span>}
      <StepButton icon={Plus} label="More" isDisabled={value >= max} onPress={() => moveBy(1)} />
    </span>
  );
}

interface StepButtonProps {
  icon: typeof Plus;
  label: string;
  isDisabled: boolean;
  onPress: () => void;
}

/** For the pointer only: the keyboard has the arrow keys. */
function StepButton({ icon: Icon, label, isDisabled, onPress }: StepButtonProps) {
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={label}
      disabled={isDisabled}
      onClick={onPress}
      className="grid aspect-square h-full place-items-center rounded-[6px] text-soft transition-colors hover:bg-strong/8 hover:text-strong active:bg-strong/12 disabled:pointer-events-none disabled:opacity-40"
    >
      <Icon aria-hidden className="size-3.5" />
    </button>
  );
}

/** Where only whole numbers are meant, "8.000" are thousands: nobody types three decimals there. */
function readNumber(text: string, step: number): number | null {
  const number = typedAmount(Number.isInteger(step) ? text.replace(/(?<![\d.,])([1-9]\d{0,2})\.(?=\d{3}(?![\d.,]))/, "$1") : text);
  return Number.isFinite(number) ? number : null;
}
