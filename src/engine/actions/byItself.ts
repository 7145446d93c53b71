let isOn = false;

/**
 * Runs what a component does without a tap. Nothing that comes of it reads like an answer to what the shopper does, and no
 * order is made of it.
 */
export function byItself(run: () => void): void {
  const wasOn = isOn;
  isOn = true;
  try {
    run();
  } finally {
    isOn = wasOn;
  }
}

export function happensByItself(): boolean {
  return isOn;
}
