import { homedir } from "node:os";
import { expect, it } from "vitest";
import { typedPath } from "./typed-path.ts";

it.each([
  ["/home/ana/Tea Shop", "/home/ana/Tea Shop"], ['"/home/ana/Tea Shop" ', "/home/ana/Tea Shop"], ["file:///home/ana/Tee%20f%C3%BCr%20dich", "/home/ana/Tee für dich"],
  ["/home/ana/Tea\\ Shop", "/home/ana/Tea Shop"], ["~/Tea", `${homedir()}/Tea`], ["Photoshop", "Photoshop"],
])("%s is meant as %s", (typed, path) => expect(typedPath(typed)).toBe(path));
