/*
 * Leads a new owner through two pages of questions and keeps the answers in local state until the
 * end. Edits from either page pass through `change`, which also discards a connection test that no
 * longer fits the key. Submitting goes through `goOn`: it turns the page, or on the last one
 * checks the key and then calls `finish`, which hands the answers to `finishOnboarding`. "Skip the
 * rest" calls `finish` directly.
 */
import { Sparkle } from "lucide-react";
import { useEffect, useId, useRef, useState } from "react";
import { flushSync } from "react-dom";
import type { AppSettings } from "#settings/app-settings.ts";
import { BrandConfig, isCloudGatewayConnected } from "#settings/brand-config.ts";
import { ConnectionTestNote } from "../../docks/settings/providers/ConnectionTestNote.tsx";
import { detectProviderFromApiKey } from "../../docks/settings/providers/detect-provider-key.ts";
import { useConnectionTest } from "../../docks/settings/providers/use-connection-test.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { SegmentedControl } from "../../kit/fields/SegmentedControl.tsx";
import { hasKeyboardOnScreen } from "../composer/focus-composer.ts";
import { finishOnboarding, type CompleteOnboarding } from "./finish-onboarding.ts";
import { firstAnswers, firstExperienceOf, firstExperiences, settingsWith, type OnboardingAnswers } from "./onboarding-answers.ts";
import { ModelStep } from "./steps/ModelStep.tsx";
import { OwnerStep } from "./steps/OwnerStep.tsx";

interface OnboardingWizardProps {
  settings: AppSettings;
  onComplete: CompleteOnboarding;
}

const { assistantName, studioName } = BrandConfig;
/**
 * Built once when the module loads, so the choice between the two texts for the second page is not
 * made again while the app runs.
 */
const steps = [
  { title: `Welcome to ${studioName}`, text: `${assistantName} works with you in the browser, in your files and in the chat.` },
  isCloudGatewayConnected()
    ? { title: `${assistantName} brings a model along`, text: "With a key of your own, yours answers instead. That can wait." }
    : { title: `Give ${assistantName} a model to think with`, text: "One key is enough, or a model on this computer. You can change it at any time." },
] as const;

/** The first start's questions. Every answer can wait. */
export function OnboardingWizard({ settings, onComplete }: OnboardingWizardProps) {
  // Read from the settings at mount only; later changes to `settings` don't overwrite what the
  // owner has typed.
  const [answers, setAnswers] = useState(() => firstAnswers(settings));
  const [step, setStep] = useState(0);
  const [isFinishing, setIsFinishing] = useState(false);
  const { state, test, reset } = useConnectionTest();
  const [isProviderMissing, setIsProviderMissing] = useState(false);
  const form = useRef<HTMLFormElement>(null);
  const headingId = useId();
  const { title, text } = steps[step] ?? steps[0];
  const isLast = step === steps.length - 1;

  useEffect(() => {
    // With a keyboard on the screen the heading takes the focus, since focusing an input would
    // bring the keyboard up over the page. Its `tabIndex` of -1 is what lets it be focused.
    const first = form.current?.querySelector<HTMLElement>(hasKeyboardOnScreen() ? "h1" : "input");
    first?.focus();
  }, [step]);

  function change(next: Partial<OnboardingAnswers>) {
    // Compared with undefined because an emptied field sends "", and that is another key too.
    const isOtherKey = next.providerKey !== undefined;
    if (isOtherKey || next.keyProvider) {
      reset();
      setIsProviderMissing(false);
    }
    // The order of the spreads matters: a new key first clears the provider chosen for the old
    // one, then `next` is laid on top. After "deepseek" was chosen, `{ providerKey: "x" }` sets
    // the provider back to null, while `{ keyProvider: "openrouter" }` leaves the key alone.
    setAnswers((current) => ({ ...current, ...(isOtherKey && { keyProvider: null }), ...next }));
  }

  async function finish() {
    if (isFinishing) return;
    setIsFinishing(true);
    await finishOnboarding(answers, onComplete);
  }

  async function goOn() {
    if (!isLast) return setStep(step + 1);
    const { providerId } = detectProviderFromApiKey(answers.providerKey, answers.keyProvider);
    // It would be lost.
    if (!providerId && answers.providerKey.trim()) {
      // The provider choice may not be on the page until this state is set. Without the
      // synchronous render, the query below would run before it appears and find nothing to focus.
      flushSync(() => setIsProviderMissing(true));
      return form.current?.querySelector<HTMLElement>("[role='combobox']")?.focus();
    }
    // A key that failed may still be the right one, as when the connection is down.
    if (providerId && state.success === undefined) return tryKey(providerId);
    // Reached with no key, with one whose test succeeded, or after a failed test when the owner
    // presses "Start anyway".
    await finish();
  }

  // "Try again" calls this without an argument, so the provider is detected afresh. Its handler is
  // wrapped in an arrow function, as the click event would otherwise arrive as `providerId`.
  async function tryKey(providerId = detectProviderFromApiKey(answers.providerKey, answers.keyProvider).providerId) {
    // The test runs against the settings that the answers would make, none of which are stored
    // yet. A failure ends here with `state.success` false, so the next submit skips the test.
    const result = providerId && await test(providerId, settingsWith(answers, settings));
    if (result && result.success) await finish();
  }

  // The form ignores a submit while a test is running, also one made with Enter. Skipping is
  // offered only before the last page and while no key is typed, because a typed key has to pass
  // the checks of the last page.
  return (
    <main className="flex min-h-0 flex-1 flex-col overflow-y-auto px-4">
      <Form
        ref={form}
        aria-labelledby={headingId}
        className="m-auto flex w-full max-w-[520px] flex-col gap-6 py-10"
        onSubmit={() => !state.loading && void goOn()}
      >
        <header className="flex flex-col items-center gap-2 text-center text-balance">
          <Sparkle aria-hidden strokeWidth={1} className="size-7 fill-accent text-accent" />
          <h1 id={headingId} tabIndex={-1} className="text-heading font-semibold tracking-tight outline-none">
            {title}
          </h1>
          <p className="text-soft">{text}</p>
        </header>
        {isLast ? (
          <>
            <ModelStep answers={answers} onChange={change} isProviderMissing={isProviderMissing} isKeyRefused={state.success === false}>
              <ConnectionTestNote state={state} />
            </ModelStep>
            <Field label="Begin with">
              <SegmentedControl
                label="Begin with"
                options={firstExperiences(answers)}
                value={firstExperienceOf(answers)}
                onChange={(firstExperience) => change({ firstExperience })}
              />
            </Field>
          </>
        ) : (
          <OwnerStep answers={answers} onChange={change} />
        )}
        <footer className="flex items-center gap-2">
          {step > 0 && <Button onClick={() => setStep(step - 1)}>Back</Button>}
          <span className="flex-1 text-soft tabular-nums">{`${step + 1} of ${steps.length}`}</span>
          {!isLast && !answers.providerKey && (
            <Button kind="quiet" isBusy={isFinishing} onClick={() => void finish()}>
              Skip the rest
            </Button>
          )}
          {isLast && state.success === false && <Button onClick={() => tryKey()}>Try again</Button>}
          <Button kind={state.success === false ? "secondary" : "primary"} type="submit" isBusy={state.loading || isFinishing}>
            {!isLast ? "Continue" : state.success === false ? "Start anyway" : "Start"}
          </Button>
        </footer>
      </Form>
    </main>
  );
}
