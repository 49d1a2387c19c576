// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { pickProjectCwdFromPlanLinks } from "./plan-project-folder.ts";

it("finds the project that a plan's links lead to", () => {
  const registeredProjects = [{ path: "C:\\Work\\", name: "Outer" }, { path: "C:\\Work\\Shop", name: "Shop" }, { path: "/home/me/site", name: "Site" }];
  const pick = (planMarkdown: string, fallbackCwd = "C:/other") => pickProjectCwdFromPlanLinks({ planMarkdown, registeredProjects, fallbackCwd });
  const inShop = "[a](file:///c:/Work/Shop/a.ts) [b](file:///C:/Work/Shop/b%20c.ts#L3)";
  expect(pick(inShop)).toEqual({ cwd: "C:\\Work\\Shop", matchedRegisteredProjectName: "Shop", switchedFromFallback: true });
  expect(pick(`${inShop} file:///C:/Work/x`).matchedRegisteredProjectName).toBe("Outer");
  expect(pick("`file:////home/me/site/x`", "/home/me/site/").switchedFromFallback).toBe(false);
  for (const nowhere of ["", "file:///home/me/site/x", "file:///C:/Work/%E0%A4%A", "file:///C:/Work/.gemini/zerudoravoz/brain/x"]) {
    expect(pick(nowhere)).toEqual({ cwd: "C:/other", switchedFromFallback: false });
  }
});
