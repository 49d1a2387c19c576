/** What the owner looks at in the workbench, as coding programs on the bridge may read it. */
export class SidekickContext {
  /** By the project's folder: he may have several open, in windows of their own. */
  readonly #fields = new Map<string, Readonly<Record<string, unknown>>>();

  update({ projectPath, ...fields }: Readonly<Record<string, unknown> & { projectPath: string }>): void {
    this.#fields.set(projectPath, { ...this.#fields.get(projectPath), ...fields });
  }

  /** What he looks at in those projects. */
  read(isMeant: (folder: string) => boolean): Readonly<Record<string, unknown>> {
    return Object.assign({}, ...[...this.#fields].filter(([folder]) => isMeant(folder)).map(([, fields]) => fields));
  }
}
