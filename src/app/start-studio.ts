import { isPanelWindow } from "#platform/windows/main-window.ts";
import { whenIdle } from "#platform/windows/when-idle.ts";
import { runServices } from "./run-services.ts";
import { services } from "./start-services.ts";
import { wirePorts } from "./wire-ports.ts";
// They come with it, in one file. Each is named where the first screen has its place.
import "#ui/chat/composer/composer-parts.tsx";
import "#ui/chat/composer/NotesAboveComposer.tsx";
import "#ui/chat/composer/sending/send-composer-contents.ts";
import "#ui/chat/start/FirstModel.tsx";
import "#ui/chat/start/ProviderKeyDialog.tsx";
import "#ui/frame/header-parts.ts";
import "./screens/later-screens.tsx";

/** All that works behind the first screen. */
export function startStudio(): void {
  wirePorts();
  runServices(services);
  // What the first prompt and the first step are made of: the host has these files, and may be gone for a moment later.
  if (isPanelWindow()) return;
  whenIdle(() => void Promise.allSettled([
    import("#turn/take-prompt.ts"),
    import("#agent/browser/actions/run-action.ts"),
    import("#agent/browser/sign-in/sign-in-steps.ts"),
  ]));
}
