import "../theme.css";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { KitRoot } from "../KitRoot.tsx";
import { KitPage } from "./KitPage.tsx";

const root = document.getElementById("root");
if (root) {
  createRoot(root).render(
    <StrictMode>
      <KitRoot>
        <KitPage />
      </KitRoot>
    </StrictMode>,
  );
}
