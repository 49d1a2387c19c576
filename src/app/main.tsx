import { Unplug } from "lucide-react";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { connectShell } from "#platform/shell/shell-bridge.ts";
import { KitRoot } from "#ui/kit/KitRoot.tsx";
import { EmptyState } from "#ui/kit/layout/EmptyState.tsx";
import "#ui/kit/theme.css";
import { AppRoot } from "./AppRoot.tsx";

const element = document.getElementById("root");
if (!element) throw new Error("The page has no root element.");
const root = createRoot(element);

const patience = setTimeout(() => {
  root.render(
    <main className="flex h-dvh">
      <EmptyState icon={Unplug}>The studio's host doesn't answer. The studio opens as soon as it does.</EmptyState>
    </main>,
  );
}, 2000);
await connectShell();
clearTimeout(patience);

root.render(
  <StrictMode>
    <KitRoot>
      <AppRoot />
    </KitRoot>
  </StrictMode>,
);
