/** Makes one file of a workshop script, whose path it returns. */
export function bundleScript(script: string): Promise<string>;
