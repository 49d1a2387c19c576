/*
 * Shows the catalogue of skill packs as cards, each with a button that switches its pack on or
 * off. Which packs are on is decided by the caller's list; a click merely reports the wanted
 * state, and the card changes once the new list comes back as a prop. The one piece of state kept
 * here is the text about the last click.
 */
import { useState } from "react";
import { classes } from "../../kit/classes.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import { skillPackCatalogue } from "./skill-pack-catalogue.ts";

interface SkillPackStorefrontProps {
  /**
   * Ids from the catalogue. One that the catalogue doesn't have shows no card.
   */
  installedSkillPacks: readonly string[];
  /**
   * Gets the state that is wanted after the click, not the present one. The caller has to store
   * it, or the card stays as it was.
   */
  onToggleSkillPack: (packId: string, isEnabled: boolean) => void;
}

export function SkillPackStorefront({ installedSkillPacks, onToggleSkillPack }: SkillPackStorefrontProps) {
  const [lastAction, setLastAction] = useState("");
  return (
    <section className="flex flex-col gap-3">
      <header className="flex flex-wrap items-center gap-2">
        <h3 className="font-semibold">Quendrel Modular Creative & Skill Packs (0 MB Core Bloat)</h3>
        {lastAction && <Pill tone="done">{lastAction}</Pill>}
        <p className="w-full text-soft">Enable optional Studio Packs on demand. Core Quendrel Studio stays lean, fast, and focused.</p>
      </header>
      <ul className="grid gap-3 grid-cols-[repeat(auto-fill,minmax(19rem,1fr))]">
        {skillPackCatalogue.map(({ id, icon: Icon, title, category, estimatedSizeMb, licenseSummary, description, highlights, statusTag }) => {
          // Worked out from the prop on each render, so a card can't drift from the stored
          // settings.
          const isEnabled = installedSkillPacks.includes(id);
          return (
            <li key={id} className={classes("flex flex-col items-start gap-2 rounded-control border bg-raised p-3", isEnabled ? "border-accent/60" : "border-line")}>
              <span className="flex w-full items-center gap-2">
                <Icon aria-hidden className="size-5 text-accent" />
                <span className="min-w-0 flex-1 font-semibold">{title}</span>
                <Pill>{statusTag}</Pill>
              </span>
              <span className="text-label text-soft">{`${category} · ~${estimatedSizeMb} MB · ${licenseSummary}`}</span>
              <p>{description}</p>
              <span className="flex flex-wrap gap-1">{highlights.map((highlight) => <Pill key={highlight}>{highlight}</Pill>)}</span>
              <Button
                size="small"
                kind={isEnabled ? "secondary" : "primary"}
                aria-pressed={isEnabled}
                onClick={() => {
                  // In this handler isEnabled is still the state before the click: for a pack that
                  // is on, the caller gets false and the text says "Disabled". The button's own
                  // label names the present state instead, and aria-pressed says the same to a
                  // screen reader.
                  onToggleSkillPack(id, !isEnabled);
                  setLastAction(`${isEnabled ? "Disabled" : "Enabled"} ${title}`);
                }}
              >
                {isEnabled ? "Enabled" : "Enable Pack"}
              </Button>
            </li>
          );
        })}
      </ul>
    </section>
  );
}
