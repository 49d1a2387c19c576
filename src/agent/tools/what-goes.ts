/*
 * Tells, in plain sentences, what a step would touch, replace or give away beyond its own
 * parameters. The tool's name picks one finder from a table merged out of all groups, and that
 * finder gets the agent, the action and the task. Its findings come after the lines that put names
 * to bare ids.
 */
import { botManager } from "#bots/manager/bot-manager.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { findPlan } from "#plans/store/plan-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { nameWithCompany } from "#projects/hub/project-records.ts";
import type { Finder, Meant } from "./what-goes/finder.ts";
import { ofBots } from "./what-goes/of-bots.ts";
import { ofBusiness } from "./what-goes/of-business.ts";
import { ofBridge, ofCode, ofDirector, ofGit, ofMachine } from "./what-goes/of-code.ts";
import { ofDevices } from "./what-goes/of-devices.ts";
import { ofKnowledge, ofProjects, ofTasks, ofVault } from "./what-goes/of-notes.ts";
import { ofPlans } from "./what-goes/of-plans.ts";

/**
 * On a key that two groups share, the later spread would win.
 */
const finders: Readonly<Record<string, Finder>> = {
  ...ofTasks, ...ofVault, ...ofProjects, ...ofCode, ...ofGit, ...ofPlans, ...ofBridge, ...ofDirector, ...ofBots, ...ofMachine, ...ofBusiness, ...ofDevices, ...ofKnowledge,
};

/** What a step does beyond what it says: whoever looks at it would take a change for an addition, and "all" for one. */
export async function findWhatGoes(step: Meant): Promise<string[]> {
  // A tool without an entry adds no findings, but its ids are still told. If a finder throws, the
  // whole call rejects.
  const found = (await finders[step.action.tool]?.(step)) ?? [];
  return [...tellIds(step), ...found];
}

/** "proj_17" says nothing. */
function tellIds({ action, task }: Meant): string[] {
  // Read anew at each call, so a project or bot renamed meanwhile appears under its present name.
  const known = [
    ...projectHub.getState().projects.map((project) => ({ id: project.id, what: `the project “${nameWithCompany(project)}”` })),
    ...botManager.getState().bots.map(({ id, name }) => ({ id, what: `the bot “${name}”` })),
  ];
  // Only strings at the top level of the action that could be an id count: "vyra_cofounder"
  // passes, "The logo has changed." fails on its spaces. The set keeps an id given twice from
  // being told twice.
  const written = [...new Set(Object.values(action).filter((value) => typeof value === "string" && /^[\w-]{3,80}$/.test(value)))];
  return written.flatMap((id) => {
    // Plans are searched only for ids that start with "plan_", and only within the company of the
    // task's project. Whatever is found nowhere yields an empty list, which `flatMap` drops.
    const plan = String(id).startsWith("plan_") ? findPlan(String(id), companyOfProject(task.project)) : undefined;
    const what = plan ? `the plan “${plan.title}”` : known.find((one) => one.id === id)?.what;
    return what ? [`${String(id)} is ${what}`] : [];
  });
}
