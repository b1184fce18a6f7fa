/*
 * Gathers the controls that take input, and a second page with a list that grows as it is
 * scrolled. `InputsPage` shows the same `Choices` card twice, once in the current palette and once
 * in the opposite one, to compare them side by side. `PagingPage` loads its first rows on mount
 * and asks for more when its end comes near, with numbers made up on the spot.
 */
import { useEffect, useState } from 'react';
import { numberedPages, PagedList } from '../../src/common/paged_list.ts';
import { nationalDigits } from '../../src/common/phone_number.ts';
import { GrayActionButton } from '../../src/ui/controls/buttons.tsx';
import { CapsuleSelector } from '../../src/ui/controls/capsule_selector.tsx';
import { Icon, iconNames } from '../../src/ui/controls/icons.tsx';
import { Switch } from '../../src/ui/controls/switch.tsx';
import { AccountInput } from '../../src/ui/forms/account_form.tsx';
import { TextInput } from '../../src/ui/forms/text_input.tsx';
import { showChoiceSheet } from '../../src/ui/layers/choice_sheet.tsx';
import { showVunaPanelSheet, useSheetHold } from '../../src/ui/layers/panel_sheet.tsx';
import { useNearEnd } from '../../src/ui/lists/use_near_end.ts';
import { AppCard } from '../../src/ui/pages/app_card.tsx';
import { LegalLink } from '../../src/ui/pages/legal_link.tsx';
import { PageScaffold } from '../../src/ui/pages/page_scaffold.tsx';
import { SettingsTile } from '../../src/ui/pages/settings_group.tsx';
import { AppPalette } from '../../src/ui/palette.ts';
import { PaletteScope } from '../../src/ui/palette_scope.tsx';
import { useOwned } from '../../src/ui/use_notifier.ts';
import { useViewContext } from '../../src/ui/view_context.ts';

const row = { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 12 } as const;

function NoteSheet() {
  const { tr } = useViewContext();
  const [note, setNote] = useState('');
  // The hold is on while the note has any text, a single space included, and is released when the
  // field is emptied.
  useSheetHold(note !== '');
  return (
    <div style={{ padding: 20 }}>
      <TextInput lines={[5, 9]} placeholder={tr('笔记', 'Note')} value={note} onChange={setNote} testId="note" />
    </div>
  );
}

/**
 * Each copy on the page has its own tab and switch, so changing one leaves the other alone. Their
 * test ids are the same, so a test has to say which copy it means.
 */
function Choices() {
  const context = useViewContext();
  const { tr } = context;
  const [tab, setTab] = useState('notes');
  const [on, setOn] = useState(true);
  const options = [
    { value: 'excerpts', label: tr('摘录', 'Excerpts') },
    { value: 'notes', label: tr('笔记', 'Notes') },
    { value: 'bookmarks', label: tr('书签', 'Bookmarks') },
  ];
  // A sheet that gives back null or undefined leaves the tab as it was.
  const choose = async () =>
    setTab((await showChoiceSheet(context, { title: tr('显示', 'Show'), options, selected: tab })) ?? tab);
  return (
    <AppCard>
      <CapsuleSelector options={options} selected={tab} onChanged={setTab} />
      <div style={{ ...row, marginTop: 12 }}>
        <Switch value={on} onChanged={setOn} label={tr('开关', 'Switch')} />
        <GrayActionButton label={tr('选择', 'Choose')} testId="choose" onTap={choose} />
        <GrayActionButton
          label={tr('写笔记', 'Write')}
          testId="write"
          onTap={() => showVunaPanelSheet(context, () => <NoteSheet />, { key: 'note-sheet', handle: true })}
        />
      </div>
    </AppCard>
  );
}

export function InputsPage() {
  const { tr, colors } = useViewContext();
  const [name, setName] = useState('');
  const [phone, setPhone] = useState('');
  // The opposite of the current brightness, so the second card is dark on a light page and light
  // on a dark one.
  const other = AppPalette[colors.brightness === 'dark' ? 'light' : 'dark'];
  // The name's counter counts code points, not UTF-16 units. The phone input passes through
  // `nationalDigits`, and its "+86" is a prefix outside the value.
  return (
    <PageScaffold title={tr('输入', 'Inputs')} padding={16} wide>
      <div style={{ display: 'grid', gap: 12 }}>
        <AccountInput
          label={tr('昵称', 'Nickname')}
          value={name}
          onChange={setName}
          maxLength={6}
          counter={`${[...name].length}/6`}
          testId="name"
        />
        <AccountInput
          label={tr('手机号', 'Phone')}
          prefix="+86"
          value={phone}
          onChange={setPhone}
          filter={nationalDigits}
          testId="phone"
        />
        <Choices />
        <PaletteScope colors={other} systemBar={other.pageBackground}>
          <Choices />
        </PaletteScope>
        <p>
          <LegalLink to="terms" /> · <LegalLink to="privacy" />
        </p>
        <div style={row}>
          {iconNames.map((icon) => (
            <Icon key={icon} name={icon} />
          ))}
        </div>
      </div>
    </PageScaffold>
  );
}

/**
 * Pages count from 1: page 1 gives 1 to 3, page 2 gives 4 to 6. The total of 60 is reached with
 * page 20, which ends in 58, 59, 60.
 */
const threeAtATime = numberedPages(async (page) => ({ items: [1, 2, 3].map((n) => 3 * (page - 1) + n), total: 60 }));

export function PagingPage() {
  // The numbers are their own keys, which works because no page repeats one.
  const list = useOwned(() => new PagedList<number>((n) => n));
  // `void` makes the effect return undefined. React would take a returned promise for a clean-up
  // function.
  useEffect(() => void list.loadFirst(threeAtATime), [list]);
  // The ref sits on an empty element after the last row, so nearing it means that the loaded rows
  // are running out.
  const end = useNearEnd(() => list.loadNext(), list.items);
  return (
    <PageScaffold title="Paging">
      {list.items.map((n) => (
        <SettingsTile key={n} title={String(n)} testId={`row-${n}`} />
      ))}
      <div ref={end} />
    </PageScaffold>
  );
}
