// Not built yet.
import type { AppSettings } from "#settings/app-settings.ts";

interface OnboardingWizardProps {
  settings: AppSettings;
  onComplete: (settings: AppSettings, firstExperience: string) => void;
}

/** The first start's questions. */
export function OnboardingWizard(_props: OnboardingWizardProps) {
  return null;
}
