import { AppScope } from '../../app/app_scope.ts';
import type { AppEdition } from '../../app/edition.ts';
import type { LanguageContext } from '../../common/app_language.ts';
import { orientationLockAvailable } from '../../platform/orientation.ts';
import { Icon } from '../../ui/controls/icons.tsx';
import { SettingsGroup, SettingsTile } from '../../ui/pages/settings_group.tsx';
import { useViewContext } from '../../ui/view_context.ts';
import { TranslationAppealsPage } from './appeals/appeals_page.tsx';
import { maker } from './maker.ts';
import styles from './settings.module.css';
import { SettingsScaffold } from './settings_elements.tsx';

export function HelpPage() {
  const context = useViewContext();
  const { tr } = context;
  return (
    <SettingsScaffold title={tr('帮助与反馈', 'Help and feedback')}>
      <SettingsGroup>
        <SettingsTile
          title={tr('我的申诉', 'My appeals')}
          onTap={() => context.navigator.push('/appeals', () => <TranslationAppealsPage />)}
        />
      </SettingsGroup>
      <SettingsGroup>
        {questions(context, AppScope.of(context).edition).map(([question, answer]) => (
          <details key={question} className={styles.question}>
            <summary>
              {question}
              <Icon name="chevron-down" size={18} />
            </summary>
            <p>{answer}</p>
          </details>
        ))}
      </SettingsGroup>
      {maker.supportEmail && (
        <p className={styles.support} data-testid="support-email">
          {tr('反馈：', 'Feedback: ') + maker.supportEmail}
        </p>
      )}
    </SettingsScaffold>
  );
}

function questions({ tr }: LanguageContext, edition: AppEdition): readonly (readonly [string, string])[] {
  return [
    [
      tr('三击翻译怎么用？', 'How do tap translations work?'),
      tr(
        '单击译词、双击译句、三击译段。译文在弹窗里显示，不改原文。',
        'Tap once for a word, twice for a sentence, or three times for a paragraph. The translation opens in a pop-up.',
      ),
    ],
    [
      tr('支持导入什么格式？', 'Which files can I import?'),
      tr('可导入 EPUB 与 TXT。TXT 支持 UTF-8 与 GBK。', 'Import EPUB and TXT files. TXT supports UTF-8 and GBK.'),
    ],
    [
      tr('离线能做什么？', 'What works offline?'),
      edition === 'reader'
        ? tr(
            '导入的书可以离线阅读。翻译需要联网。书架分组、查词历史和阅读记录仅保存在本机，不跨设备同步。',
            'Imported books are available offline. Translation requires an internet connection. Library groups, lookup history, and reading history are stored on this device.',
          )
        : tr(
            '已下载的书可以离线阅读。翻译需要联网。书架操作会先写本机，联网后再同步。',
            'Downloaded books work offline. Translation requires an internet connection. Library changes sync when you reconnect.',
          ),
    ],
    [
      tr('词典语言包是什么？', 'What are dictionary packs?'),
      tr(
        '西 / 法 / 德语本地词典可在「设置 → 词典语言包」下载。英语词典已内置。',
        'Download offline Spanish, French, and German dictionaries in Settings → Dictionary packs. English is built in.',
      ),
    ],
    [
      tr('如何注销账号？', 'How do I delete my account?'),
      tr(
        '登录后，可在「设置 → 账号与安全」验证身份并注销账号。注销立即生效，该账号的学习数据会被永久清除。游客数据与正式账号相互独立，不会合并。',
        'Once signed in, verify your identity and delete your account in Settings → Account and security. Deletion takes effect at once and permanently clears the account’s learning data. Guest data stays separate and is not merged into a signed-in account.',
      ),
    ],
    orientationLockAvailable()
      ? [
          tr('阅读时为什么会锁屏 / 不能横屏？', 'Why does the screen lock or stay in portrait?'),
          tr(
            '「不自动锁屏」默认打开，「允许横屏」默认关闭，可在设置里更改。',
            'Use the screen awake and landscape options in Settings to adjust reading behavior.',
          ),
        ]
      : [
          tr('阅读时为什么会锁屏？', 'Why does the screen lock?'),
          tr(
            '「不自动锁屏」默认打开，可在设置里更改。',
            'Use the screen awake option in Settings to adjust reading behavior.',
          ),
        ],
  ];
}
