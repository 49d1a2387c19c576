/*
 * Takes the stats of two items in an editable table and lets the companion work out which does
 * more damage. What is typed stays text in state, keyed by side and stat, until the form is
 * submitted; only then does statsOf turn it into numbers. The companion's answer is kept for
 * display under the table, and its summary also goes out as a callout.
 */
import { useState } from "react";
import type { GameCompanion } from "#bots/game/game-companion.ts";
import type { GearStats, GearSwapResult } from "#bots/game/gear-swap.ts";
import { typedAmount } from "#common/text/typed-number.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Form } from "../../../kit/fields/Form.tsx";
import { TextInput } from "../../../kit/fields/TextInput.tsx";

/**
 * One entry drives three things: a line of the table, the key in the stats handed to the
 * companion, and the starting text of both items. A stat left out here would be missing from the
 * computed stats too, and the casts below would hide that from the type checker.
 */
const rows: readonly { stat: keyof GearStats; label: string; current: string; candidate: string }[] = [
  { stat: "itemName", label: "Item", current: "Current Equipped Gloves (1GA)", candidate: "New Ancestral Gloves (2GA *)" },
  { stat: "weaponDps", label: "Weapon damage a second", current: "4450", candidate: "4450" },
  { stat: "attacksPerSecond", label: "Attacks a second", current: "1.25", candidate: "1.38" },
  { stat: "mainStat", label: "Main stat", current: "1850", candidate: "1940" },
  { stat: "additiveDamagePct", label: "Additive damage, %", current: "920", candidate: "880" },
  { stat: "multiplicativeAspectPct", label: "Aspect, % [x]", current: "32", candidate: "40" },
  { stat: "critChancePct", label: "Critical chance, %", current: "52", candidate: "58" },
  { stat: "critDamagePct", label: "Critical damage, %", current: "480", candidate: "520" },
  { stat: "vulnerableDamagePct", label: "Vulnerable damage, %", current: "310", candidate: "310" },
  { stat: "coreSkillRanks", label: "Ranks to core skills", current: "2", candidate: "4" },
  { stat: "greaterAffixCount", label: "Greater affixes", current: "1", candidate: "2" },
];
type Side = "current" | "candidate";
type Entered = Record<keyof GearStats, string>;
/**
 * The order sets the columns, and the label is also read out after the stat's name, as in "Main
 * stat: You found", since a cell's field has no visible label of its own.
 */
const sides: readonly { side: Side; label: string }[] = [{ side: "current", label: "You wear" }, { side: "candidate", label: "You found" }];
/**
 * Picks one column of the rows: usual("candidate") gives mainStat "1940" and critChancePct "58",
 * still as text. The cast is needed because Object.fromEntries loses the exact keys.
 */
const usual = (side: Side) => Object.fromEntries(rows.map((row) => [row.stat, row[side]])) as Entered;

/** Which of two items does more damage in all. */
export function GearComparison({ companion, onCallOut }: { companion: GameCompanion; onCallOut: (text: string) => void }) {
  // Both sides are held as typed, so that a half-finished entry such as "1." isn't rewritten under
  // the cursor. An edit copies just the side it touches.
  const [items, setItems] = useState({ current: usual("current"), candidate: usual("candidate") });
  const [result, setResult] = useState<GearSwapResult | null>(null);

  // Runs on submit, not on each keystroke, so a result on screen belongs to the values last
  // compared and stays there while the fields are edited.
  function compare() {
    const compared = companion.calculateGearSwapDps(statsOf(items.current), statsOf(items.candidate));
    setResult(compared);
    onCallOut(compared.spokenSummary);
  }

  return (
    <Form onSubmit={compare} className="flex flex-col gap-3">
      <table className="w-full">
        <thead>
          <tr>
            <th scope="col" className="sr-only">Stat</th>
            {sides.map(({ side, label }) => <th key={side} scope="col" className="px-1 text-left font-medium">{label}</th>)}
          </tr>
        </thead>
        <tbody>
          {rows.map(({ stat, label }) => (
            <tr key={stat}>
              <th scope="row" className="pr-2 text-left font-normal text-soft">{label}</th>
              {sides.map(({ side, label: whose }) => (
                <td key={side} className="p-1">
                  <TextInput
                    aria-label={`${label}: ${whose}`}
                    inputMode={stat === "itemName" ? "text" : "decimal"}
                    value={items[side][stat]}
                    onChange={(value) => setItems((before) => ({ ...before, [side]: { ...before[side], [stat]: value } }))}
                    className="w-full"
                  />
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
      <Button type="submit" className="w-fit">Compare</Button>
      {result && (
        <div className="flex flex-col gap-1">
          <output className="font-semibold">{result.spokenSummary}</output>
          {result.bucketBreakdown.map((line) => <p key={line} className="text-soft">{line}</p>)}
          <p>{result.craftingAdvice}</p>
        </div>
      )}
    </Form>
  );
}

/** Such as "+1,850" or "58%". */
const asInTooltip = (text: string) => typedAmount(text) || 0;

/**
 * The item's name passes through as it is; the other fields become numbers. Text from which
 * typedAmount gets null or NaN counts as 0, so no such value reaches the calculation.
 */
function statsOf(entered: Entered): GearStats {
  const numbers = Object.entries(entered).map(([stat, text]) => [stat, stat === "itemName" ? text : asInTooltip(text)]);
  return Object.fromEntries(numbers) as GearStats;
}
