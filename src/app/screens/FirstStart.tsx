import { currentSettings } from "#settings/settings-store.ts";
import { OnboardingWizard } from "#ui/chat/onboarding/OnboardingWizard.tsx";
import { useServiceState } from "#ui/kit/hooks/use-service-state.ts";
import { completeOnboarding } from "../complete-onboarding.ts";

/** Stands in the studio's place until its owner has answered, or skipped, the first questions. */
export function FirstStart() {
  const settings = useServiceState(currentSettings);
  return <OnboardingWizard settings={settings} onComplete={completeOnboarding} />;
}
