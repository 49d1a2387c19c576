/*
 * Draws one onboarding card as a button that pins it, with further questions below for two of the
 * cards. Pinning is left to the parent through `onToggle`, while answers to the questions go up as
 * partial changes through `onChange`. The component keeps no state of its own: what it shows
 * follows from `isPinned`, the card's id and the answers.
 */
import { proposedCrewRateUsd } from "#bots/vertical/field-service.ts";
import { readAmount } from "../../../docks/settings/providers/read-amount.ts";
import { SavedText } from "../../../docks/settings/SavedText.tsx";
import { classes } from "../../../kit/classes.ts";
import { Checkbox } from "../../../kit/fields/Checkbox.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { businessCardId, softwareCardId, type ExperienceCard } from "../experience-cards.ts";
import { ideChoiceCatalog } from "../ide-choices.ts";
import type { StepProps } from "./OwnerStep.tsx";

interface ExperienceCardViewProps extends StepProps {
  card: ExperienceCard;
  /**
   * Decides the look as well as whether the card's further questions are rendered at all.
   */
  isPinned: boolean;
  onToggle: () => void;
}

/**
 * The values end up as `crmProvider` in the settings, so changing one would leave an already
 * stored choice without its option.
 */
const crmChoices = [
  { value: "jobber", label: "Jobber (Photo-to-Quote)" },
  { value: "servicetitan", label: "ServiceTitan" },
  { value: "housecall_pro", label: "Housecall Pro" },
  { value: "custom_webhook", label: "Universal Web Portal" },
];

/** Pressing the card pins it; what it then asks stands below, and leaves the pin alone. */
export function ExperienceCardView({ card, isPinned, onToggle, answers, onChange }: ExperienceCardViewProps) {
  // The icon is renamed with a capital because JSX takes a lowercase tag for an HTML element.
  const { id, icon: Icon, title, description } = card;
  // The questions are siblings of the pin button, not its children: controls inside a button are
  // invalid HTML, and pressing them would toggle the pin as well. The plain buttons carry
  // `type="button"` because the card is shown inside the wizard's form, where the default type
  // would submit it. An hourly rate that reads as 0 or as nothing is replaced with the proposed
  // one. Unpinning hides the questions, but nothing here resets their answers; `settingsWith` is
  // what disables the phone desk without the business card.
  return (
    <div className={classes("rounded-control border transition-colors", isPinned ? "border-accent/35 bg-accent/5" : "border-line bg-raised")}>
      <button
        type="button"
        aria-pressed={isPinned}
        onClick={onToggle}
        className="flex w-full items-center gap-3 rounded-control p-3 text-left -outline-offset-2 hover:bg-strong/4"
      >
        <Icon aria-hidden className={isPinned ? "text-accent" : "text-soft"} />
        <span className="min-w-0 flex-1">
          <span className="block font-medium">{title}</span>
          <span className="block text-soft">{description}</span>
        </span>
        <span className={classes("shrink-0 text-label font-medium", isPinned ? "text-accent" : "text-soft")}>
          {isPinned ? "✓ Pinned" : "+ Pin"}
        </span>
      </button>
      {isPinned && id === businessCardId && (
        <div className="flex flex-wrap items-center gap-2 px-3 pb-3 pl-10">
          <Select
            label="The office tool you use"
            options={crmChoices}
            value={answers.crmProvider}
            onChange={(crmProvider) => onChange({ crmProvider })}
          />
          <span className="flex items-center gap-2 text-soft">
            Crew $/hr
            <span className="w-20">
              <SavedText
                label="What an hour of your crew costs, in US dollars"
                placeholder="Crew $/hr"
                inputMode="decimal"
                value={String(answers.crewHourlyRateUsd)}
                onSave={(typed) => onChange({ crewHourlyRateUsd: readAmount(typed) || proposedCrewRateUsd })}
              />
            </span>
          </span>
          <Checkbox label="Telnyx Phone Desk" isChecked={answers.hasPhoneDesk} onChange={(hasPhoneDesk) => onChange({ hasPhoneDesk })} />
        </div>
      )}
      {isPinned && id === softwareCardId && (
        <fieldset className="flex flex-wrap gap-1.5 px-3 pb-3 pl-10">
          <legend className="mb-1.5 text-soft">Where do you write code?</legend>
          {ideChoiceCatalog.map(({ id: ide, label, desc }) => (
            <button
              key={ide}
              type="button"
              title={desc}
              aria-pressed={answers.preferredIde === ide}
              onClick={() => onChange({ preferredIde: ide })}
              className="h-control rounded-control border border-line bg-window px-2.5 font-medium text-soft transition-colors select-none hover:text-strong aria-pressed:border-accent/60 aria-pressed:text-accent"
            >
              {label}
            </button>
          ))}
        </fieldset>
      )}
    </div>
  );
}
