/** What the owner looks at in the workbench, as coding programs on the bridge may read it. */
export class SidekickContext {
  #fields: Readonly<Record<string, unknown>> = {};

  update(fields: Readonly<Record<string, unknown>>): void {
    this.#fields = { ...this.#fields, ...fields };
  }

  read(): Readonly<Record<string, unknown>> {
    return this.#fields;
  }
}
