/** Runs a function and returns its result. If it throws an error, reports the error and returns undefined. */
export function runOrReport<T>(run: () => T, report: (error: unknown) => void): T | undefined {
  try {
    return run();
  } catch (error) {
    report(error);
    return undefined;
  }
}
