import { type ReactNode, useEffect, useSyncExternalStore } from 'react';
import { Alert } from '../../components/overlays/Alert';
import { whenInFront } from '../../platform/inFront';
import type { Messages } from './messages';
import css from './Notices.module.css';

/** The place where notices appear. It is always there, so that screen readers read out what comes into it. */
export function Notices({ messages }: { messages: Messages }): ReactNode {
  const notice = useSyncExternalStore(messages.subscribe, messages.current);
  useEffect(() => notice && whenInFront(() => messages.hide(notice), notice.lifetime), [messages, notice]);
  return (
    <div className={css.place} role="status">
      {notice && (
        <div className={css.notice}>
          <Alert
            variant={notice.status === 'userTriggeredStatus' ? 'snackbar' : 'toast'}
            alertType={notice.status}
            message={notice.message}
            maxLines={notice.maxLines}
            actions={notice.buttons.map(({ label, press }) => ({ text: label, onTap: press }))}
            testId="notice"
          />
        </div>
      )}
    </div>
  );
}
