import { useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { AppFrame } from '../../src/app/app_frame.tsx';
import { ReaderEngine } from '../../src/engine/reader/reader_engine.ts';
import { pageCanvas } from '../../src/engine/reader/views/page_canvas.ts';
import type { PageScreen } from '../../src/engine/reader/views/page_screen.ts';
import { ReaderView } from '../../src/engine/reader/views/reader_view.tsx';
import { ReaderSettings } from '../../src/engine/settings/reader_settings.ts';
import { PlatformTextSegmenter } from '../../src/engine/text/platform_text_segmenter.ts';
import { RuleTextSegmenter } from '../../src/engine/text/rule_text_segmenter.ts';
import { loadSkiaInBrowser } from '../../src/skia/load_in_browser.ts';
import { skiaMemory } from '../../src/skia/skia.ts';
import { AppLanguageController } from '../../src/ui/app_language_controller.ts';
import { AppLanguageHost } from '../../src/ui/app_language_scope.tsx';
import { installTheme } from '../../src/ui/theme.ts';

declare global {
  interface Window {
    reader: {
      readonly engine: ReaderEngine;
      /** What the view has asked of the screen around it. */
      readonly log: string[];
      readonly memory: () => number;
      readonly canvas: Pick<PageScreen, 'rasterise'>;
    };
  }
}

/** The view alone, with the settings that the address gives and the book that the test puts behind "book.epub". */
const options = Object.fromEntries(new URLSearchParams(location.search));
const engine = new ReaderEngine(new PlatformTextSegmenter(new RuleTextSegmenter()));
const log: string[] = [];
window.reader = { engine, log, memory: skiaMemory, canvas: pageCanvas() };
engine.applySettings(ReaderSettings.fromJson({ version: 2, ...options }));
engine.events.listen((event) => {
  if (event.kind === 'uiToggle') {
    engine.setChromeVisible(!engine.chromeVisible);
    log.push(`bars ${engine.chromeVisible}`);
  }
  if (event.kind === 'hit') log.push(`${event.hit.kind} ${event.hit.text}`);
});

function Reader() {
  const [isReady, setReady] = useState(false);
  useEffect(() => {
    const open = async () => {
      const [book] = await Promise.all([fetch('book.epub'), loadSkiaInBrowser()]);
      await engine.open(new Uint8Array(await book.arrayBuffer()), 'book', 'book.epub', options['language'] ?? 'en');
      setReady(true);
    };
    void open();
  }, []);
  const endPage = (
    <div
      style={{
        height: '100%',
        overflow: 'auto',
        touchAction: 'pan-y',
        background: '#ffd9a0',
        color: '#402000',
        padding: 40,
      }}
    >
      <h1>The end</h1>
      <button type="button" data-testid="end-button" onClick={() => log.push('end button')}>
        Read again
      </button>
      <div style={{ overflowX: 'auto', touchAction: 'pan-x', marginTop: 40 }} data-testid="end-row">
        <div style={{ width: 900, height: 120, background: 'linear-gradient(90deg, #fff, #f60)' }} />
      </div>
      <div style={{ height: 900 }} />
    </div>
  );
  return (
    <div data-testid="reader" data-ready={isReady} style={{ position: 'absolute', inset: 0 }}>
      <ReaderView
        engine={engine}
        onExit={() => log.push('exit')}
        {...('end' in options && {
          endDetailPage: endPage,
          onReachEnd: () => log.push('end reached'),
          onEndDetailChanged: (isShown: boolean) => log.push(`end page ${isShown}`),
        })}
      />
    </div>
  );
}

installTheme();
createRoot(document.getElementById('root')!).render(
  <AppLanguageHost controller={new AppLanguageController(undefined)}>
    <AppFrame>
      <Reader />
    </AppFrame>
  </AppLanguageHost>,
);
