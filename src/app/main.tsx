import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { connectShell } from "#platform/shell/shell-bridge.ts";
import { KitRoot } from "#ui/kit/KitRoot.tsx";
import "#ui/kit/theme.css";
import { AppRoot } from "./AppRoot.tsx";

const root = document.getElementById("root");
if (!root) throw new Error("The page has no root element.");

await connectShell();

createRoot(root).render(
  <StrictMode>
    <KitRoot>
      <AppRoot />
    </KitRoot>
  </StrictMode>,
);
