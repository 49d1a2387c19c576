import "../theme.css";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { KitRoot } from "../KitRoot.tsx";

const root = document.getElementById("root");
if (root) {
  // With all kinds of fields, it would make the studio's own first file larger.
  const { KitPage } = await import("./KitPage.tsx");
  createRoot(root).render(
    <StrictMode>
      <KitRoot>
        <KitPage />
      </KitRoot>
    </StrictMode>,
  );
}
