/*
 * Takes over the settings of the flows, but with one worker and no trace, so that nothing beside
 * the measured work takes up time.
 */
import { defineConfig } from "@playwright/test";
import flows from "../playwright.config.ts";

export default defineConfig({ ...flows, testDir: ".", outputDir: "../test-results", globalSetup: undefined, workers: 1, reporter: "dot", use: { ...flows.use, trace: "off" } });
