import { hasName } from "../text/has-name.ts";
import { plainName } from "../text/plainly.ts";
import { wordsIn } from "../text/words-in.ts";

interface NamedProject {
  name: string;
  companyName?: unknown;
}

/**
 * All that a name can mean: the projects that are called just so, else those that have it, or each of its words as in "Website (Oak)", in
 * their own or their company's name, else as a part of one. "tea" is a word of "Tea Shop", and only some letters of "Steam Cleaning".
 */
export function projectsMeant<Project extends NamedProject>(projects: readonly Project[], name: string): Project[] {
  const wanted = plainName(name.trim());
  const words = wordsIn(wanted);
  if (!wanted) return [];
  const namesOf = ({ name: own, companyName }: NamedProject) => plainName(typeof companyName === "string" ? `${own}\n${companyName}` : own);
  const ways: ((project: Project) => boolean)[] = [
    (project) => plainName(project.name.trim()) === wanted,
    (project) => hasName(namesOf(project), wanted),
    (project) => words.length > 0 && words.every((word) => hasName(namesOf(project), word)),
    (project) => namesOf(project).includes(wanted),
  ];
  return ways.map((isMeant) => projects.filter(isMeant)).find(({ length }) => length > 0) ?? [];
}
