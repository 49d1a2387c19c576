import { meantByName } from "../text/meant-by-name.ts";

interface NamedProject {
  name: string;
  companyName?: unknown;
}

/** All that a name can mean, by the project's own name or its company's, as in "Website (Oak)". No name means none. */
export function projectsMeant<Project extends NamedProject>(projects: readonly Project[], name: string): Project[] {
  const namesOf = ({ name: own, companyName }: NamedProject) => (typeof companyName === "string" ? [own, companyName] : [own]);
  return name.trim() ? meantByName(projects, name, namesOf) : [];
}
