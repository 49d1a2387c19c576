/*
 * Offers three lengths of spoken replies as cards that behave as one radio group. The stored level
 * can lie between those of the cards, so it is first mapped to one of them; a click reports the
 * level of the card itself to the parent, which keeps the value.
 */
import { Check } from "lucide-react";
import * as RadioGroup from "radix-ui/radio-group";
import { Pill } from "../../../kit/signs/Pill.tsx";

/**
 * The levels must match the numbers that chosen can take below, or no card would appear selected.
 */
const cards = [
  { level: 2, title: "The result", description: "One or two sentences of a reply.", badge: "Usual" },
  { level: 3, title: "A little more", description: "Also what led to it, and how your projects get on.", badge: "Longer" },
  { level: 5, title: "All that matters", description: "Also what docked coding programs say.", badge: "Longest" },
];

/** How much the bots say aloud. */
export function VerbosityCards({ level, onChange }: { level: number; onChange: (level: number) => void }) {
  // Rounds down to the nearest card, and anything under 3 goes to the lowest: 1 gives 2, 4 gives
  // 3, and 7 gives 5. The stored level stays as it is until another card is picked.
  const chosen = level >= 5 ? 5 : level >= 3 ? 3 : 2;
  return (
    <RadioGroup.Root aria-label="How much you hear" value={String(chosen)} onValueChange={(next) => onChange(Number(next))} className="grid gap-2 @2xl:grid-cols-3">
      {cards.map(({ level: own, title, description, badge }) => (
        <RadioGroup.Item
          key={own}
          value={String(own)}
          className="flex flex-col gap-1 rounded-control border border-line bg-raised p-3 text-left transition-colors hover:border-line-strong data-[state=checked]:border-accent/35 data-[state=checked]:bg-accent/5"
        >
          <span className="flex w-full items-center gap-2">
            <span className="flex-1 font-medium">{title}</span>
            {own === chosen ? <Check aria-hidden className="size-4 text-accent" /> : <Pill>{badge}</Pill>}
          </span>
          <span className="text-soft">{description}</span>
        </RadioGroup.Item>
      ))}
    </RadioGroup.Root>
  );
}
