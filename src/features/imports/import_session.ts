import { ValueNotifier } from '../../common/change_notifier.ts';

/** One import at a time in the whole app, whether its file was picked or handed over. */
export const bookImportSessionBusy = new ValueNotifier(false);
