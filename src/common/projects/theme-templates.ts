/** How the owner wants his app to look from now on. Its rules open the theme plan. */
export interface ThemeTemplate {
  id: string;
  label: string;
  rules: readonly string[];
}

export const themeTemplates: readonly ThemeTemplate[] = [
  {
    id: "as_it_is", label: "As it looks now",
    rules: ["Use only the variables, colours and sizes below. A new one needs a reason, and its line here."],
  },
  {
    id: "quiet", label: "Quiet and roomy",
    rules: [
      "One accent colour, for the one thing that a page is for. Everything else is neutral.",
      "Space parts things, not lines and boxes.",
      "No shadow but under what floats above the page.",
    ],
  },
  {
    id: "dense", label: "Dense, for daily work",
    rules: [
      "Lists and tables show as many rows as can be read, with numbers aligned on the right.",
      "Small steps of space: half of what a shop window would have.",
      "Colour only says something: a state, a warning, the selection.",
    ],
  },
  {
    id: "warm", label: "Warm and friendly",
    rules: [
      "Warm tones and round corners, the same radius everywhere.",
      "Short sentences in large type, and pictures of real things.",
      "What moves does so once, within a quarter of a second, and not at all for those who prefer less motion.",
    ],
  },
];
