/** The names that the program shows. */
export const BrandConfig = {
  appName: "Quendrel",
  studioName: "Quendrel Studio",
  assistantName: "Oriwen",
} as const;
