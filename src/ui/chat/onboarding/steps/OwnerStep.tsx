/*
 * Asks for the owner's name and for the experience cards to pin. It keeps no state: what is shown
 * comes from the answers, and an edit goes up through onChange as a partial that holds just the
 * changed field. The caller has to merge that and pass the answers back, or the edit doesn't show.
 */
import { BrandConfig } from "#settings/brand-config.ts";
import { Field } from "../../../kit/fields/Field.tsx";
import { TextInput } from "../../../kit/fields/TextInput.tsx";
import { experienceCards } from "../experience-cards.ts";
import type { OnboardingAnswers } from "../onboarding-answers.ts";
import { ExperienceCardView } from "./ExperienceCardView.tsx";

export interface StepProps {
  answers: OnboardingAnswers;
  onChange: (answers: Partial<OnboardingAnswers>) => void;
}

export function OwnerStep({ answers, onChange }: StepProps) {
  const { ownerName, pinnedCards } = answers;
  return (
    <>
      <Field label={`What should ${BrandConfig.assistantName} call you?`}>
        <TextInput value={ownerName} onChange={(name) => onChange({ ownerName: name })} placeholder="Friend" autoComplete="given-name" />
      </Field>
      <fieldset className="flex flex-col gap-2">
        <legend className="font-medium">What will you work on?</legend>
        <p className="text-soft">The bots for what you pin stand beside the chat.</p>
        {experienceCards.map((card) => {
          const isPinned = pinnedCards.includes(card.id);
          // Toggling b in [a, b] gives [a]; toggling c gives [a, b, c]. A new pin goes last, and
          // no id is pinned twice.
          const others = pinnedCards.filter((id) => id !== card.id);
          return (
            <ExperienceCardView
              key={card.id}
              card={card}
              isPinned={isPinned}
              onToggle={() => onChange({ pinnedCards: isPinned ? others : [...others, card.id] })}
              answers={answers}
              onChange={onChange}
            />
          );
        })}
      </fieldset>
    </>
  );
}
