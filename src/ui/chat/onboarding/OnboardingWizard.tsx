import { Sparkle } from "lucide-react";
import { useEffect, useId, useRef, useState } from "react";
import type { AppSettings } from "#settings/app-settings.ts";
import { BrandConfig, isCloudGatewayConnected } from "#settings/brand-config.ts";
import { ConnectionTestNote } from "../../docks/settings/providers/ConnectionTestNote.tsx";
import { detectProviderFromApiKey } from "../../docks/settings/providers/detect-provider-key.ts";
import { useConnectionTest } from "../../docks/settings/providers/use-connection-test.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { hasKeyboardOnScreen } from "../composer/focus-composer.ts";
import { finishOnboarding } from "./finish-onboarding.ts";
import { firstAnswers, settingsWith, type OnboardingAnswers } from "./onboarding-answers.ts";
import { ModelStep } from "./steps/ModelStep.tsx";
import { OwnerStep } from "./steps/OwnerStep.tsx";
import { StartStep } from "./steps/StartStep.tsx";

interface OnboardingWizardProps {
  settings: AppSettings;
  onComplete: (settings: AppSettings, firstExperience: string) => void;
}

const { assistantName, studioName } = BrandConfig;
const steps = [
  { title: `Welcome to ${studioName}`, text: `${assistantName} works with you in the browser, in your files and in the chat.` },
  isCloudGatewayConnected()
    ? { title: `${assistantName} brings a model along`, text: "With a key of your own, yours answers instead. That can wait." }
    : { title: `Give ${assistantName} a model to think with`, text: "One key is enough, and you can change it at any time." },
  { title: "Where shall we begin?", text: "Both are always one click away." },
] as const;

/** The first start's questions. Every answer can wait. */
export function OnboardingWizard({ settings, onComplete }: OnboardingWizardProps) {
  const [answers, setAnswers] = useState(() => firstAnswers(settings));
  const [step, setStep] = useState(0);
  const [isFinishing, setIsFinishing] = useState(false);
  const { state, test, reset } = useConnectionTest();
  const form = useRef<HTMLFormElement>(null);
  const headingId = useId();
  const { title, text } = steps[step] ?? steps[0];

  useEffect(() => {
    const first = form.current?.querySelector<HTMLElement>(hasKeyboardOnScreen() ? "h1" : "input, [data-first]");
    first?.focus();
  }, [step]);

  function change(next: Partial<OnboardingAnswers>) {
    if (next.providerKey !== undefined) reset();
    setAnswers((current) => ({ ...current, ...next }));
  }

  async function finish(firstExperience: string) {
    if (isFinishing) return;
    setIsFinishing(true);
    onComplete(await finishOnboarding(answers), firstExperience);
  }

  async function goOn() {
    const { providerId } = detectProviderFromApiKey(answers.providerKey);
    // A key that failed may still be the right one, as when the connection is down.
    if (step === 1 && providerId && state.success === undefined) {
      const result = await test(providerId, settingsWith(answers, settings));
      if (!result?.success) return;
    }
    setStep(step + 1);
  }

  return (
    <main className="flex min-h-0 flex-1 flex-col overflow-y-auto px-4">
      <form
        ref={form}
        aria-labelledby={headingId}
        className="m-auto flex w-full max-w-[520px] flex-col gap-6 py-10"
        onSubmit={(event) => {
          event.preventDefault();
          if (!state.loading) void goOn();
        }}
      >
        <header className="flex flex-col items-center gap-2 text-center text-balance">
          <Sparkle aria-hidden strokeWidth={1} className="size-7 fill-accent text-accent" />
          <h1 id={headingId} tabIndex={-1} className="text-heading font-semibold tracking-tight outline-none">
            {title}
          </h1>
          <p className="text-soft">{text}</p>
        </header>
        {step === 0 && <OwnerStep answers={answers} onChange={change} />}
        {step === 1 && (
          <ModelStep answers={answers} onChange={change}>
            <ConnectionTestNote state={state} />
          </ModelStep>
        )}
        {step === 2 && <StartStep onStart={(experience) => void finish(experience)} />}
        <footer className="flex items-center gap-2">
          {step > 0 && <Button onClick={() => setStep(step - 1)}>Back</Button>}
          <span className="flex-1 text-soft tabular-nums">{`${step + 1} of ${steps.length}`}</span>
          {step < 2 && (
            <>
              <Button kind="quiet" isBusy={isFinishing} onClick={() => void finish("")}>
                Skip the rest
              </Button>
              <Button kind={state.success === false ? "secondary" : "primary"} type="submit" isBusy={state.loading}>
                {state.success === false ? "Continue anyway" : "Continue"}
              </Button>
            </>
          )}
        </footer>
      </form>
    </main>
  );
}
