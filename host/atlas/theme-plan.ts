/*
 * Collects what a project's style files declare and writes it, together with the rules of a chosen
 * template, as a Markdown plan. Files are listed, read and stripped to bare styles first; then
 * patterns gather variables, colours and other properties from the same texts. Everything is
 * counted in memory and the plan is returned as text, so nothing in the project is changed. An
 * unknown template or a project without usable styles ends in an error instead of an empty plan.
 */
import { readFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { themeTemplates, type ThemeTemplate } from "#common/projects/theme-templates.ts";
import { counted } from "#common/text/counted.ts";
import { localDay } from "#common/text/local-day.ts";
import { listRepoFiles } from "../coder/repo-files.ts";
import { isAside } from "./routes/router-routes.ts";

const markup = /\.(?:vue|svelte|astro|html?)$/i;
/** Styles, and what else may hold them. */
const styleFile = /\.(?:css|s[ac]ss|less|styl|pcss|vue|svelte|astro|html?)$|(?:^|\/)(?:tailwind\.config|theme)\.[cm]?[jt]sx?$/i;
const largestFile = 500_000;
const mostRows = 60;

const comment = /\/\*[^]*?\*\//g;
/**
 * The character required before the name keeps a use such as var(--tea) from passing as a
 * declaration.
 */
const variable = /(?:^|[\s;{])(--[\w-]+)\s*:\s*([^;{}]+)/g;
/**
 * The lookarounds rule out character references, which have "&" before the "#", and longer words.
 * Five digits match nothing, not even their first three.
 */
const hexColor = /(?<![\w&/])#(?:[\da-f]{8}|[\da-f]{6}|[\da-f]{3,4})(?![\w-])/gi;
/**
 * "padding-top" is not counted, because the colon must follow the name; "row-gap" is, because a
 * word boundary follows its hyphen.
 */
const properties = [
  ["Fonts", /\bfont-family\s*:\s*([^;{}]+)/g], ["Font sizes", /\bfont-size\s*:\s*([^;{}]+)/g],
  ["Corners", /\bborder-radius\s*:\s*([^;{}]+)/g], ["Spacing", /\b(?:padding|margin|gap)\s*:\s*([^;{}]+)/g],
] as const;

/**
 * The two extracted counts are of distinct names and colours, not of their uses.
 */
export interface ThemePlan {
  markdown: string;
  scannedFiles: number;
  extractedVarCount: number;
  extractedColorCount: number;
}

/** A plan for the look of an app, of what its styles hold today. */
export async function makeThemePlan(folder: string, templateId: string, now = new Date()): Promise<ThemePlan> {
  const template = themeTemplates.find(({ id }) => id === templateId);
  if (!template) throw new Error(`There is no theme template "${templateId}".`);
  const files = (await listRepoFiles(folder)).filter((file) => styleFile.test(file) && !isAside(file));
  const texts = await Promise.all(files.map((file) => readStyles(folder, file)));
  // A file that couldn't be read has become "" and drops out here. Length is measured after
  // stripping, so a large component with a small style block still counts.
  const styles = texts.filter((text) => text.trim() && text.length <= largestFile);
  if (styles.length === 0) throw new Error("This project has no styles yet.");

  const variables = new Map<string, Set<string>>();
  for (const [, name = "", value = ""] of styles.flatMap((text) => [...text.matchAll(variable)])) {
    // A variable keeps each different value, as for a light and a dark theme. Blanks are evened
    // out first, so that line breaks don't make two values of one.
    variables.set(name, (variables.get(name) ?? new Set()).add(value.replace(/\s+/g, " ").trim()));
  }
  // "#FFF" and "#fff" count as one colour, but "#fff" and "#ffffff" stay two.
  const colors = countAll(styles.flatMap((text) => Array.from(text.matchAll(hexColor), ([color]) => color.toLowerCase())));
  const sizes = properties.map(([title, pattern]) => ({
    title, counts: countAll(styles.flatMap((text) => Array.from(text.matchAll(pattern), ([, value = ""]) => value.replace(/\s+/g, " ").trim()))),
  }));
  return {
    markdown: write({ name: basename(folder), template, files: styles.length, variables, colors, sizes, now }),
    scannedFiles: styles.length, extractedVarCount: variables.size, extractedColorCount: colors.length,
  };
}

async function readStyles(folder: string, file: string): Promise<string> {
  const text = await readFile(join(folder, file), "utf8").catch(() => "");
  // Of markup only the insides of style blocks count, so a colour or property in a script or in
  // text is not picked up.
  const styles = markup.test(file) ? Array.from(text.matchAll(/<style\b[^>]*>([^]*?)<\/style>/gi), ([, inside]) => inside).join("\n") : text;
  return styles.replace(comment, "");
}

type Counts = [value: string, uses: number][];

function write({ name, template, files, variables, colors, sizes, now }: {
  name: string; template: ThemeTemplate; files: number; variables: ReadonlyMap<string, ReadonlySet<string>>; colors: Counts;
  sizes: { title: string; counts: Counts }[]; now: Date;
}): string {
  const rows = [...variables].map(([variableName, values]) => `| \`${variableName}\` | ${[...values].map(asCode).join(", ")} |`);
  return [
    `# THEME_GUIDE_PLAN.md — ${name}`, "",
    `> From ${counted(files, "style file")}, on ${localDay(now)}.`, "",
    `## ${template.label}`, ...template.rules.map((rule) => `- ${rule}`), "",
    ...table("CSS variables", "| Name | Value |", rows),
    ...[{ title: "Colours", counts: colors }, ...sizes].flatMap(({ title, counts }) => {
      return table(title, "| Value | Uses |", counts.map(([value, uses]) => `| ${asCode(value)} | ${uses} |`));
    }),
  ].join("\n");
}

function table(title: string, head: string, rows: readonly string[]): string[] {
  if (rows.length === 0) return [];
  // With 75 rows, 60 are shown, followed by "And 15 more." The empty string before it ends the
  // Markdown table.
  const more = rows.length > mostRows ? ["", `And ${rows.length - mostRows} more.`] : [];
  return [`## ${title}`, "", head, "| --- | --- |", ...rows.slice(0, mostRows), ...more, ""];
}

/**
 * A backtick would end the code span and a bare "|" would split the table cell.
 */
const asCode = (value: string) => `\`${value.replaceAll("`", "'").replaceAll("|", "\\|")}\``;

/** The most used first. */
function countAll(values: readonly string[]): Counts {
  const counts = new Map<string, number>();
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1);
  // The sort is stable, so values with equal counts stay in the order in which they were first
  // found.
  return [...counts].toSorted(([, one], [, other]) => other - one);
}
