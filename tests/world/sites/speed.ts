/*
 * Builds 400 coloured paragraphs for each request and adds a script that flips the background
 * between black and white, black first.
 */
import type { Handler } from "../serve.ts";
import { page } from "./page.ts";

const colours = ["#c2410c", "#1d4ed8", "#15803d", "#a21caf"];

/** A long page to scroll, whose background changes with every press of the mouse. */
export const speed: Handler = (_request, response) => {
  response.setHeader("Content-Type", "text/html; charset=utf-8");
  // The remainder repeats the four colours in turn: paragraph 5 gets index 1, "#1d4ed8", as
  // paragraph 1 does.
  const paragraphs = Array.from(
    { length: 400 },
    (_, index) => `<p style="border-left: 8px solid ${colours[index % colours.length]}">Paragraph ${index}: a line of text as on any page.</p>`,
  );
  response.end(
    page(
      "Speed",
      `${paragraphs.join("")}
      <script>
        let isDark = false;
        addEventListener("mousedown", () => {
          isDark = !isDark;
          document.documentElement.style.background = isDark ? "#000" : "#fff";
        });
      </script>`,
    ),
  );
};
