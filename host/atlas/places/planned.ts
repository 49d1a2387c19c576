import { withWholeBox } from "#common/plans/whole-box.ts";
import { isAside } from "../routes/router-routes.ts";

/** What a step of a plan names: an address of the app, or a file. */
export interface PlannedStep {
  isDone: boolean;
  routes: string[];
  files: string[];
  /** Its words, in lower case. */
  words: string[];
}

export interface PlanText {
  fileName: string;
  text: string;
}

const step = /^\s*(?:[-*+]|\d+[.)])\s+\[([ xX~/-])\]\s+(.+)$/;
const route = /(?<![\w./:~@$€£#)\]-]|\b(?:GET|POST|PUT|PATCH|DELETE)\s)\/[\w:*[\]~-]+(?:\/[\w:*[\]~-]+)*(?![\w./]*\.\w)(?=[\s`"'),.;:!?*]|$)/g;
/** Brackets belong to a name such as "(shop)" or "[id]". Others stand around the path. */
const name = String.raw`(?!\.)(?:[\w@$+.-]|\([\w.-]+\)|\[{1,2}[\w.-]+\]{1,2})+`;
const path = new RegExp(String.raw`(?<![\w./:~@-])\/?((?:${name}\/)+${name}\.[a-z]\w{0,6})(?![\w/])`, "gi");
const ofTheComputer = /^\/(?:api|bin|dev|etc|home|mnt|opt|proc|root|srv|sys|tmp|usr|var)(?:\/|$)/;

/** The steps of a plan that name a place. What else a plan says is no promise. */
export function plannedSteps(text: string, isFolder: (name: string) => boolean): PlannedStep[] {
  return text.split(/\r?\n/).flatMap((line) => {
    const [, mark, said = ""] = step.exec(withWholeBox(line)) ?? [];
    if (mark === undefined) return [];
    const files = Array.from(said.matchAll(path), ([, file = ""]) => file).filter((file) => !isAside(file) && !file.split("/").includes(".."));
    const routes = routesNamed(said).filter((named) => !ofTheComputer.test(named) && !isFolder(named.split("/")[1] ?? ""));
    if (files.length + routes.length === 0) return [];
    return [{ isDone: /x/i.test(mark), routes, files, words: wordsOf(said) }];
  });
}

/** The headings under which a plan names one of these addresses or files, or that are named like the place. */
export function headingsAbout(text: string, about: { title: string; isOwnRoute: (route: string) => boolean; files: ReadonlySet<string> }): string[] {
  const found = new Set<string>();
  let heading = "";
  for (const line of text.split(/\r?\n/)) {
    const [, title] = /^#{1,6}\s+(.+?)\s*#*$/.exec(line) ?? [];
    heading = title ?? heading;
    const isNamed = title !== undefined && wordsOf(title).join(" ") === wordsOf(about.title).join(" ");
    const isNamedHere = routesNamed(line).some(about.isOwnRoute) || Array.from(line.matchAll(path), ([, file = ""]) => file).some((file) => about.files.has(file));
    if (heading && (isNamed || isNamedHere)) found.add(heading);
  }
  return [...found];
}

export function wordsOf(text: string): string[] {
  return text.replace(/([a-z\d])([A-Z])/g, "$1 $2").toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
}

function routesNamed(text: string): string[] {
  return Array.from(text.matchAll(route), ([named]) => named.replace(/\[([^\]]+)\]/g, ":$1"));
}
