/*
 * The menu on the stage: it picks the backdrop, turns 3D drawing on or off, moves the stage and
 * opens the face in its own window. What is checked or offered is read from the stores on each
 * render, and a choice writes to those stores, which then redraw the menu. A picture of the
 * owner's own takes a detour through a hidden file input before it becomes the backdrop.
 */
import { Box, EyeOff, Image, PanelLeft, PictureInPicture2, SlidersHorizontal, SquareArrowOutUpRight, type LucideIcon } from "lucide-react";
import { useRef, useSyncExternalStore } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import { isPlatformBot } from "#bots/manager/platform-studio.ts";
import { toDataUrl } from "#platform/data-url.ts";
import { redrawPicture } from "#platform/redraw-picture.ts";
import { setWebGlSafeMode, webGlSafeMode } from "#platform/web-gl.ts";
import { isPopout } from "#platform/windows/main-window.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Menu } from "../../kit/overlays/Menu.tsx";
import type { MenuEntry } from "../../kit/overlays/menu-entries.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { openCompanionWindow } from "#platform/windows/companion-window.ts";
import { stagePlace, type StagePlace } from "./place/stage-place.ts";
import { setStageBackdropPreset, setStageCustomBackdrop, stageBackdropOf, type StageBackdropPreset } from "./scene/stage-backdrop.ts";
import { isLowSpecStage } from "./scene/stage-conditions.ts";

/**
 * The order here is the order in the menu, and the type demands a name for each preset.
 */
const backdropNames: Record<StageBackdropPreset, string> = {
  orbital_starfield: "Stars", voice_dots: "Dots that hear the voice", tactical_hud: "Horizon", obsidian_studio: "Studio light",
  pure_matte_minimal: "Plain", custom_image: "A picture of your own…",
};
/**
 * Limit that is handed to redrawPicture, so that a large photo isn't stored at its full size.
 */
const widestPicture = 1280;

const places: { place: StagePlace; label: string; icon: LucideIcon }[] = [
  { place: "sidebar", label: "Show in the sidebar", icon: PanelLeft },
  { place: "window", label: "Float over the window", icon: PictureInPicture2 },
  { place: "hidden", label: "Hide the stage", icon: EyeOff },
];

/**
 * Stands outside the component to stay the same function; a new one on each render would make
 * React subscribe again each time.
 */
const onBackdropChange = (redraw: () => void) => onWindowEvent("daravor-stage-backdrop-changed", redraw);

/** Where the stage stands, and before what. */
export function StageMenu({ botId }: { botId: string }) {
  const chosen = useSyncExternalStore(onBackdropChange, () => stageBackdropOf(botId).preset);
  const isSafeMode = useServiceState(webGlSafeMode);
  const current = useServiceState(stagePlace, ({ place }) => place);
  const picture = useRef<HTMLInputElement>(null);
  // In the main window, a bot that isn't a platform bot opens the companion window without an id.
  // Otherwise the window is told which bot to show.
  const isOfStudio = !isPopout() && !isPlatformBot(botId);
  // In either case a choice of backdrop would have no effect, so the menu shows a disabled entry
  // in place of the list.
  const isAlwaysPlain = isSafeMode || isLowSpecStage();

  async function takePicture(file: File | undefined): Promise<void> {
    // There is no file when the owner closes the chooser without choosing.
    if (!file) return;
    try {
      // Redrawing fails for a file that can't be read as a picture, and the toast below then tells
      // the owner. The backdrop is left as it was, because nothing has been stored yet.
      const image = await redrawPicture(await toDataUrl(file), widestPicture);
      setStageCustomBackdrop(botId, await botManager.externalizeSingleDataUrlIfPossible(image, botId, "backdrop"));
      // Comes after the picture has been stored, so that the preset is never switched to a picture
      // that isn't there yet.
      setStageBackdropPreset(botId, "custom_image");
    } catch {
      showToast(`"${file.name}" is no picture that can be shown.`, { tone: "failed" });
    }
  }

  const backdrops = Object.entries(backdropNames).map(([preset, label]): MenuEntry => ({
    label,
    isChecked: preset === chosen,
    // The owner's own picture only opens the chooser here. The preset changes once a file has been
    // taken, so closing the chooser keeps the present backdrop.
    onSelect: () => (preset === "custom_image" ? picture.current?.click() : setStageBackdropPreset(botId, preset)),
  }));
  // The place where the stage already stands is left out, so in the sidebar the menu offers
  // floating and hiding.
  const moves = places.filter(({ place }) => place !== current).map(({ place, label, icon }) => ({ label, icon, onSelect: () => stagePlace.put(place) }));
  const entries: MenuEntry[] = [
    isAlwaysPlain
      ? { label: "Backdrop", icon: Image, hint: "Plain, where the processor has to draw it", isDisabled: true, onSelect: () => {} }
      : { label: "Backdrop", icon: Image, entries: backdrops },
    { label: "Draw in 3D", icon: Box, isChecked: !isSafeMode, onSelect: () => setWebGlSafeMode(!isSafeMode) },
    // In a bot's own window it has its place.
    ...(isPopout() ? [] : ["line" as const, ...moves]),
    { label: "Show the face in a window of its own", icon: SquareArrowOutUpRight, onSelect: () => openCompanionWindow(isOfStudio ? undefined : botId) },
  ];
  return (
    <span className="absolute top-1 right-1 rounded-control bg-pane/80 opacity-0 transition-opacity group-focus-within/stage:opacity-100 group-hover/stage:opacity-100 has-data-[state=open]:opacity-100 pointer-coarse:opacity-100">
      <Menu align="end" trigger={<IconButton icon={SlidersHorizontal} size="small" label="Stage" />} entries={entries} />
      <input ref={picture} type="file" accept="image/*" hidden onChange={({ currentTarget }) => {
        // The file is handed over before the input is emptied, and takePicture goes on working
        // with it afterwards.
        void takePicture(currentTarget.files?.[0]);
        // Else choosing the same file again would go unnoticed.
        currentTarget.value = "";
      }} />
    </span>
  );
}
