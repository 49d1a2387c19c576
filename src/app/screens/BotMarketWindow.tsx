import { Suspense } from "react";
import { currentSettings, saveSettings } from "#settings/settings-store.ts";
import { chooseBot } from "#ui/chat/sidebar/choose-bot.ts";
import { useServiceState } from "#ui/kit/hooks/use-service-state.ts";
import { lazyPart } from "#ui/kit/lazy-part.ts";
import { rootLayout } from "../root-layout.ts";

const BotMarketModal = lazyPart(() => import("#ui/bots/market/BotMarketModal.tsx").then((module) => module.BotMarketModal));

export function BotMarketWindow() {
  const initialTab = useServiceState(rootLayout, ({ botMarketTab }) => botMarketTab);
  const settings = useServiceState(currentSettings);
  if (initialTab === null) return null;
  return (
    <Suspense>
      <BotMarketModal
        isOpen
        initialTab={initialTab}
        onClose={() => rootLayout.update((layout) => ({ ...layout, botMarketTab: null }))}
        settings={settings}
        onUpdateSettings={(next) => void saveSettings(next)}
        onSelectBot={chooseBot}
      />
    </Suspense>
  );
}
