/*
 * Lays out the basic elements of the interface on one page: search, buttons, settings, forms, and
 * the empty, loading and error states. Many handlers are empty, since the look of the part is what
 * counts. The search field, the switch and the form inputs are wired to state and can really be
 * used. Pulling to refresh raises a counter that a settings tile displays, so the effect of a
 * refresh can be read from the page.
 */
import { type ReactNode, useState } from 'react';
import {
  FilledButton,
  GrayActionButton,
  IconButton,
  SecondaryActionButton,
  TextButton,
  VunaGradientButton,
} from '../../src/ui/controls/buttons.tsx';
import { AccountFormCard, AccountFormHint, AccountInput } from '../../src/ui/forms/account_form.tsx';
import { VunaSearchBar } from '../../src/ui/forms/vuna_search_bar.tsx';
import { VunaSearchField } from '../../src/ui/forms/vuna_search_field.tsx';
import { showAppLanguagePicker } from '../../src/ui/layers/app_language_picker.tsx';
import { AppCard } from '../../src/ui/pages/app_card.tsx';
import { EmptyNote } from '../../src/ui/pages/empty_note.tsx';
import { EmptyState } from '../../src/ui/pages/empty_state.tsx';
import { ErrorState } from '../../src/ui/pages/error_state.tsx';
import { LoadingRow } from '../../src/ui/pages/loading_row.tsx';
import { PageScaffold } from '../../src/ui/pages/page_scaffold.tsx';
import { SectionHeader } from '../../src/ui/pages/section_header.tsx';
import { SettingsGroup, SettingsTile } from '../../src/ui/pages/settings_group.tsx';
import { Skeleton } from '../../src/ui/pages/skeleton.tsx';
import { useViewContext } from '../../src/ui/view_context.ts';

/**
 * `as const` keeps the literal types. Widened to `string`, values such as `wrap` would not fit
 * React's style type.
 */
const row = { display: 'flex', flexWrap: 'wrap', gap: 10, alignItems: 'center' } as const;
/**
 * Used for the body of each section and again for the stack of skeletons, so a change of the gap
 * shows in both.
 */
const column = { display: 'flex', flexDirection: 'column', gap: 12 } as const;

/**
 * Puts a header with a "more" action above a column of children. That action does nothing here; it
 * is passed so that the header is drawn with it.
 */
function Section({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <section style={{ marginBottom: 20 }}>
      <SectionHeader title={title} onMore={() => {}} />
      <div style={column}>{children}</div>
    </section>
  );
}

export function ElementsPage() {
  // Kept whole as well as taken apart, because the language picker is opened with the context
  // itself.
  const context = useViewContext();
  // `appLanguage` ends up in a `data-language` attribute around the skeletons, where a test can
  // read the current language from the DOM.
  const { tr, appLanguage } = context;
  const [query, setQuery] = useState('');
  // Starts filled, so the input is seen with a value, a prefix and an error together. The error
  // text is fixed and stays whatever is typed.
  const [phone, setPhone] = useState('138 0013 8000');
  // The counter spreads the trimmed name into code points, so an emoji made of one code point
  // counts as 1 where `length` would say 2. Spaces at the ends don't count: " Ann " gives 3/24.
  const [name, setName] = useState('');
  const [on, setOn] = useState(true);
  // Shown in the settings section under the test id `refreshes`.
  const [refreshes, setRefreshes] = useState(0);

  // The button labelled "Unavailable" is the one without an `onTap`, and "Saving" has a handler
  // but is marked busy, so the two ways of being out of use can be compared.
  return (
    <PageScaffold
      title={tr('元素', 'Elements')}
      actions={<IconButton icon="more" tooltip={tr('更多', 'More')} onTap={() => {}} />}
      padding="4px 16px 32px"
      wide
      testId="elements-page"
      onRefresh={async () => {
        // Keeps the refresh pending for 300 ms, long enough for its progress to be seen. The
        // counter rises after that, so a changed number also tells that the wait is over.
        await new Promise((resolve) => setTimeout(resolve, 300));
        // The updater form adds to the latest number. This callback resumes after a wait, when the
        // `refreshes` it closed over may be out of date.
        setRefreshes((last) => last + 1);
      }}
    >
      <Section title={tr('搜索', 'Search')}>
        <VunaSearchBar onTap={() => {}} showCatalog onCatalog={() => {}} />
        <VunaSearchField value={query} onChange={setQuery} testId="field" clearTestId="field-clear" />
      </Section>
      <Section title={tr('按钮', 'Buttons')}>
        <VunaGradientButton label={tr('开始阅读', 'Start reading')} onTap={() => {}} height={52} />
        <div style={row}>
          <FilledButton label={tr('继续', 'Continue')} onTap={() => {}} />
          <FilledButton label={tr('删除', 'Delete')} danger onTap={() => {}} />
          <SecondaryActionButton label={tr('取消', 'Cancel')} onTap={() => {}} />
          <SecondaryActionButton label={tr('退出登录', 'Sign out')} danger onCard onTap={() => {}} />
          <GrayActionButton label={tr('换一批', 'Show more')} icon="refresh" onTap={() => {}} />
          <GrayActionButton label={tr('全部分类', 'All categories')} chevron onTap={() => {}} />
          <SecondaryActionButton label={tr('正在保存', 'Saving')} busy onTap={() => {}} />
          <FilledButton label={tr('不可用', 'Unavailable')} />
          <TextButton label={tr('以后再说', 'Maybe later')} muted onTap={() => {}} />
          <TextButton label={tr('了解更多', 'Learn more')} onTap={() => {}} />
        </div>
      </Section>
      <Section title={tr('设置', 'Settings')}>
        <SettingsGroup>
          <SettingsTile
            title={tr('界面语言', 'App language')}
            value={tr('简体中文', 'English')}
            testId="language"
            onTap={() => void showAppLanguagePicker(context)}
          />
          <SettingsTile
            title={tr('阅读时保持屏幕常亮', 'Keep the screen on')}
            switchValue={on}
            onChanged={setOn}
            testId="switch"
          />
          <SettingsTile title={tr('检查更新', 'Check for updates')} dot value="1.4.0" onTap={() => {}} />
          <SettingsTile title={tr('刷新次数', 'Refreshes')} value={String(refreshes)} testId="refreshes" />
          <SettingsTile title={tr('注销账号', 'Delete account')} danger onTap={() => {}} />
        </SettingsGroup>
      </Section>
      <Section title={tr('账号表单', 'Account forms')}>
        <AccountFormCard>
          <AccountInput
            label={tr('手机号', 'Phone number')}
            prefix="+86"
            value={phone}
            onChange={setPhone}
            error={tr('请输入正确的手机号。', 'Enter a valid phone number.')}
          />
          <AccountInput
            label={tr('昵称', 'Display name')}
            hint={tr('请输入昵称', 'Enter a display name')}
            value={name}
            counter={`${[...name.trim()].length}/24`}
            onChange={setName}
          />
          <AccountFormHint text={tr('1～24个字符，用于展示，不影响账号密码登录。', 'Use 1–24 characters.')} />
        </AccountFormCard>
      </Section>
      <Section title={tr('状态', 'States')}>
        <AppCard>
          <ErrorState onRetry={() => {}} />
        </AppCard>
        <AppCard>
          <EmptyNote text={tr('暂无书目', 'No books yet')} />
          <LoadingRow />
        </AppCard>
        <AppCard>
          <EmptyState
            title={tr('读原著，也读懂原著', 'Read originals with confidence')}
            message={tr('从一本适合你的书开始', 'Start with a book that suits you')}
            actionLabel={tr('去找书', 'Find a book')}
            onAction={() => {}}
            secondaryLabel={tr('导入书籍', 'Import a book')}
            onSecondary={() => {}}
            secondaryFilled
          />
        </AppCard>
        <AppCard>
          <div style={column} data-language={appLanguage}>
            <Skeleton width="55%" height={18} />
            <Skeleton height={14} />
            <Skeleton width="80%" height={14} />
          </div>
        </AppCard>
      </Section>
    </PageScaffold>
  );
}
