/*
 * Draws the tabbed dialog around the bot market: it picks the opening tab, mounts the content of
 * the chosen one and lets the tabs share one status line. Opening mounts fresh state and starts a
 * cloud sync, whose outcome is the default text of that line. A status set by a tab or by toggling
 * a pack takes precedence over it until the owner opens another tab. Settings stay with the
 * caller, so a pack change goes up through onUpdateSettings and comes back as props.
 */
import { Activity, Suspense, useEffect, useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import { isOwnBot } from "#bots/manager/bot-records.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { isGatewayOpen } from "#settings/ask-gateway.ts";
import { LocalBrainSection } from "../../docks/settings/local-brain/LocalBrainSection.tsx";
import { TabbedDialog } from "../../kit/overlays/TabbedDialog.tsx";
import { lazyPart } from "../../kit/lazy-part.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { BotList, type ViewChoice } from "./BotList.tsx";
import { NewBotForm } from "./NewBotForm.tsx";
import { gamingPackId } from "./skill-pack-catalogue.ts";
import { SkillPackStorefront } from "./SkillPackStorefront.tsx";

const tabs = [{ id: "market", label: "Bots" }, { id: "program", label: "New bot" }, { id: "packs", label: "Skill packs" }, { id: "connectors", label: "Connectors" }, { id: "models", label: "Local models" }, { id: "gaming", label: "Gaming" }] as const;
/**
 * The dynamic import keeps the tab's code out of this module until it is wanted, and then picks
 * the named export. The Suspense around the tab below keeps a wait for it inside the dialog.
 */
const GamingTab = lazyPart(() => import("./gaming/GamingTab.tsx").then((module) => module.GamingTab));
const ConnectorsTab = lazyPart(() => import("./connectors/ConnectorsTab.tsx").then((module) => module.ConnectorsTab));
type MarketTab = (typeof tabs)[number]["id"];
/** Parts of a tab that can be asked for by their names. */
const tabOf: Readonly<Record<string, MarketTab>> = { boss_autoplay: "gaming", trade: "gaming" };

interface BotMarketModalProps {
  isOpen: boolean;
  onClose: () => void;
  settings: AppSettings;
  onUpdateSettings: (settings: AppSettings) => void;
  /** The owner wants to talk to the bot. */
  onSelectBot: (botId: string) => void;
  initialTab?: string;
}

/** Where the owner finds bots, makes them and offers his own. It looks at the market anew each time. */
export function BotMarketModal({ isOpen, ...market }: BotMarketModalProps) {
  // Closing unmounts the inner component, so tab, status and sync result are dropped and the next
  // opening syncs again. The key does the same when initialTab changes while open; without it,
  // useState would keep the first tab.
  return isOpen && <OpenMarket key={market.initialTab} {...market} />;
}

function OpenMarket({ onClose, settings, onUpdateSettings, onSelectBot, initialTab = "market" }: Omit<BotMarketModalProps, "isOpen">) {
  // The name of a part is looked up first, then a tab id, and what matches neither opens the
  // market: "trade" gives gaming, "packs" gives packs.
  const [tab, setTab] = useState<MarketTab>(tabOf[initialTab] ?? tabs.find(({ id }) => id === initialTab)?.id ?? "market");
  // Held here and not in BotList, which unmounts with its tab, so the chosen view outlasts a visit
  // to another tab.
  const [view, setView] = useState<ViewChoice>("official");
  const [status, setStatus] = useState("");
  const activeCategory = useServiceState(botManager, () => botManager.getActiveBot()?.category ?? "");
  // The last condition keeps the Gaming tab in the strip when it was opened by name, though
  // neither the pack nor the active bot calls for it.
  const hasGaming = settings.installedSkillPacks?.includes(gamingPackId) || ["gaming", "trading"].includes(activeCategory) || tab === "gaming";
  const [market, setMarket] = useState<{ isSyncing: boolean; listings: number }>({ isSyncing: true, listings: 0 });

  useEffect(() => {
    // A failed sync ends the waiting just as an empty one does, with 0 listings. The text further
    // down then depends on isGatewayOpen.
    void botManager.syncGlobalBotMarketFromCloud().then((listings) => setMarket({ isSyncing: false, listings }), () => setMarket({ isSyncing: false, listings: 0 }));
  }, []);

  function openTab(next: MarketTab) {
    setTab(next);
    setStatus("");
  }

  function togglePack(packId: string, isEnabled: boolean) {
    // The id is filtered out before it is added, so enabling twice leaves one entry: with a and b
    // installed, enabling a gives b, a.
    const installedSkillPacks = [...(settings.installedSkillPacks ?? []).filter((id) => id !== packId), ...(isEnabled ? [packId] : [])];
    onUpdateSettings({ ...settings, installedSkillPacks });
    // It gets the new list directly, because settings in this call still holds the old one.
    void botManager.syncPinnedBotsForExperienceModes(settings.experienceModes ?? ["companion"], installedSkillPacks);
    if (packId !== gamingPackId) return;
    setStatus(isEnabled
      ? "🎮 Installed Gaming & ARPG DPS Skill Pack — PS5 Bridge, Diablo 4 DPS Calculator & Trade Sniper unlocked!"
      : "Removed Gaming & ARPG DPS Skill Pack from active sidebar.");
  }

  const connection = market.isSyncing ? "Looking at the market…"
    : market.listings > 0 ? `${market.listings} bots in the market.`
      : isGatewayOpen() ? "The market doesn't answer. These are the bots on this computer." : "";
  // The form for a new bot stays mounted while hidden, so half-typed text survives a change of
  // tab. The other tabs are unmounted and lose their local state.
  return (
    <TabbedDialog
      isOpen
      onClose={onClose}
      title="Bot Market"
      status={status || (tab === "connectors" ? "" : connection)}
      tabs={hasGaming ? tabs : tabs.filter(({ id }) => id !== "gaming")}
      current={tab}
      onChange={openTab}
    >
      {tab === "market" && (
        <BotList
          view={view}
          onView={setView}
          onNew={() => openTab("program")}
          onStatus={setStatus}
          onSelect={(botId) => {
            onClose();
            onSelectBot(botId);
          }}
        />
      )}
      <Activity mode={tab === "program" ? "visible" : "hidden"}>
        <NewBotForm onMade={(bot, made) => {
          setView(isOwnBot(bot) ? "local" : "official");
          setTab("market");
          setStatus(made);
        }} />
      </Activity>
      {tab === "packs" && <SkillPackStorefront installedSkillPacks={settings.installedSkillPacks ?? []} onToggleSkillPack={togglePack} />}
      {tab === "connectors" && <Suspense><ConnectorsTab onStatus={setStatus} /></Suspense>}
      {tab === "models" && <LocalBrainSection />}
      {tab === "gaming" && <Suspense><GamingTab /></Suspense>}
    </TabbedDialog>
  );
}
