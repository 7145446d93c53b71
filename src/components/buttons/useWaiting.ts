import { useState } from 'react';
import { watchCode } from '../../platform/code';

/**
 * A press whose code is still on its way is being worked on. Gives whether one is, and what a press does. Buttons ask for
 * themselves, as they have dots for it; all else is faded by `Pressable`.
 */
export function useWaiting(onPress: (() => unknown) | undefined): readonly [boolean, (() => void) | undefined] {
  const [isWaiting, setWaiting] = useState(false);
  return [isWaiting, onPress && (() => watchCode(onPress, setWaiting))];
}
