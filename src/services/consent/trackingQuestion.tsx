import { type ReactNode, useEffect } from 'react';
import { Button } from '../../components/buttons/Button';
import type { Layer } from '../../engine/overlays/layer';
import { appText } from '../../platform/texts/appText';
import type { AppServices } from '../appServices';
import { ConsentQuestion, ConsentSheet } from './ConsentSheet';
import { readTrackingAnswer } from './permissions';
import { askOnStartPageAfterOtherQuestions } from './questions';

/** Asks whether the app may share the shopper's activity with other companies. */
export function showTrackingQuestion({ navigation, runOnPage }: AppServices): undefined {
  const answer = (enabled: string) => () =>
    runOnPage({ action: 'action:enable_tracking_permission', type: 'get', parameters: { enabled } });
  const view = (layer: Layer) => (
    <ConsentSheet
      content={<TrackingQuestion layer={layer} onDeny={answer('disabled')} onAllow={answer('enabled')} />}
      onDismiss={undefined}
    />
  );
  navigation.openOverlay({ id: 'tracking', modal: true, view });
}

/** Asks the tracking question, unless the shopper has already answered it. */
export function askUnansweredTrackingQuestionOnStartPage(app: AppServices): Promise<void> {
  const isDue = () => readTrackingAnswer(app.device.store) === 'notSet';
  return askOnStartPageAfterOtherQuestions({ id: 'tracking', isDue, show: () => showTrackingQuestion(app) }, app);
}

interface Props {
  readonly layer: Layer;
  readonly onDeny: () => void;
  readonly onAllow: () => void;
}

/** The question whether the app may share the shopper's activity, with a button for each answer. */
function TrackingQuestion({ layer, onDeny, onAllow }: Props): ReactNode {
  // The back button doesn't close this question, because it needs an answer.
  useEffect(() => layer.addLeaveGuard(() => false), [layer]);
  const wide = { size: 'large', shrinkWrapText: false } as const;
  return (
    <ConsentQuestion
      title={appText('trackingUsageTitle') ?? 'Manage data privacy'}
      text={
        appText('trackingUsageDescription') ??
        'This allows us to identify you across channels and tailor our ads for you where you enjoy the most. You can change your settings at any time. For more information, review our Privacy Notice.'
      }
      buttons={
        <>
          <Button
            {...wide}
            variant="secondary"
            text={appText('deny') ?? 'Deny'}
            onTap={onDeny}
            testId="dialog.deny_button"
          />
          <Button {...wide} text={appText('allow') ?? 'Allow'} onTap={onAllow} testId="dialog.allow_button" />
        </>
      }
    />
  );
}
