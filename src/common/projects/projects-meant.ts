import { hasName } from "../text/has-name.ts";

interface NamedProject {
  name: string;
  companyName?: unknown;
}

/**
 * All that a name can mean: the projects that are called just so, else those that have it as a word of their own or their company's name,
 * else as a part of one. "tea" is a word of "Tea Shop", and only some letters of "Steam Cleaning".
 */
export function projectsMeant<Project extends NamedProject>(projects: readonly Project[], name: string): Project[] {
  const wanted = name.trim().toLowerCase();
  if (!wanted) return [];
  const namesOf = ({ name: own, companyName }: NamedProject) => (typeof companyName === "string" ? `${own}\n${companyName}` : own);
  const ways: ((project: Project) => boolean)[] = [
    (project) => project.name.trim().toLowerCase() === wanted,
    (project) => hasName(namesOf(project), wanted),
    (project) => namesOf(project).toLowerCase().includes(wanted),
  ];
  return ways.map((isMeant) => projects.filter(isMeant)).find(({ length }) => length > 0) ?? [];
}
