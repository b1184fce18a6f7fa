import { useState } from 'react';
import { FilledButton, GrayActionButton, VunaGradientButton } from '../../src/ui/controls/buttons.tsx';
import { PanelDragHandle } from '../../src/ui/layers/panel_drag.tsx';
import { showVunaPanelSheet } from '../../src/ui/layers/panel_sheet.tsx';
import { confirmWithDialog, DialogFrame, showVunaDialog } from '../../src/ui/layers/vuna_dialog.tsx';
import { showVunaToast } from '../../src/ui/layers/vuna_toast.tsx';
import { PageScaffold } from '../../src/ui/pages/page_scaffold.tsx';
import { SettingsGroup, SettingsTile } from '../../src/ui/pages/settings_group.tsx';
import { useBackHandler, useViewContext, type ViewContext } from '../../src/ui/view_context.ts';

function SheetContent({ lines }: { readonly lines: number }) {
  const context = useViewContext();
  const { tr, route, navigator } = context;
  return (
    <div style={{ padding: '8px 16px 16px' }}>
      <PanelDragHandle />
      <h2 style={{ padding: '14px 0', fontSize: 17 }}>{tr('阅读明细', 'Reading details')}</h2>
      <div style={{ display: 'flex', gap: 10, marginBottom: 14 }}>
        <FilledButton
          label={tr('提示', 'Toast')}
          testId="sheet-toast"
          onTap={() => showVunaToast(context, tr('已添加书签', 'Bookmark added'), { key: 'toast' })}
        />
        <GrayActionButton
          label={tr('去下一页', 'Next page')}
          testId="sheet-next"
          onTap={() => {
            route.close('next');
            void navigator.push('next', () => <NextPage />);
          }}
        />
      </div>
      <input
        data-testid="sheet-input"
        placeholder={tr('笔记', 'Note')}
        style={{ width: '100%', height: 44, padding: 12 }}
      />
      <SettingsGroup>
        {Array.from({ length: lines }, (_, index) => (
          <SettingsTile key={index} title={tr(`第 ${index + 1} 轮`, `Round ${index + 1}`)} value="2026-12-26" />
        ))}
      </SettingsGroup>
    </div>
  );
}

function NextPage() {
  return (
    <PageScaffold title="Next" testId="next-page" padding={16}>
      <p>A page that was opened while a sheet closed.</p>
    </PageScaffold>
  );
}

/** Keeps Back for itself as long as it is busy. */
function BusyDialog() {
  const { tr, route } = useViewContext();
  const [busy, setBusy] = useState(true);
  useBackHandler(() => busy);
  return (
    <DialogFrame title={tr('正在导入', 'Importing')}>
      <VunaGradientButton
        label={busy ? tr('停止', 'Stop') : tr('关闭', 'Close')}
        testId="busy-stop"
        onTap={() => (busy ? setBusy(false) : route.close())}
      />
    </DialogFrame>
  );
}

export function LayersPage() {
  const context = useViewContext();
  const { tr } = context;
  const [result, setResult] = useState('');

  const actions: Readonly<Record<string, (context: ViewContext) => Promise<unknown>>> = {
    sheet: () => showVunaPanelSheet<string>(context, () => <SheetContent lines={3} />, { key: 'sheet' }),
    'long-sheet': () => showVunaPanelSheet(context, () => <SheetContent lines={30} />, { key: 'sheet' }),
    'extents-sheet': () =>
      showVunaPanelSheet(context, () => <SheetContent lines={30} />, { key: 'sheet', extents: [0.6, 0.95] }),
    dialog: () =>
      confirmWithDialog(context, {
        key: 'dialog',
        title: tr('删除导入书？', 'Delete imported books?'),
        text: tr(
          '书籍文件会从本机删除，无法恢复。',
          'The book files will be deleted from this device. This can’t be undone.',
        ),
        confirmLabel: tr('删除', 'Delete'),
        danger: true,
        confirmKey: 'dialog-confirm',
      }),
    busy: () => showVunaDialog(context, () => <BusyDialog />, { key: 'busy' }),
  };
  return (
    <PageScaffold title={tr('浮层', 'Layers')} padding={16} wide>
      <SettingsGroup>
        {Object.entries(actions).map(([name, open]) => (
          <SettingsTile
            key={name}
            title={name}
            testId={`show-${name}`}
            onTap={async () => setResult(`${name}: ${String(await open(context))}`)}
          />
        ))}
        <SettingsTile title={tr('结果', 'Result')} value={result} testId="result" />
      </SettingsGroup>
    </PageScaffold>
  );
}
