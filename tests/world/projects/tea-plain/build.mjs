/*
 * Copies the shop's files to dist; a missing one throws and fails the build.
 */
import { cpSync, mkdirSync } from "node:fs";

mkdirSync("dist", { recursive: true });
for (const file of ["index.html", "teas", "contact.html", "thanks.html", "shop.js"]) cpSync(file, `dist/${file}`, { recursive: true });
