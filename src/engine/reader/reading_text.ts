export * from '../text/reading_text.ts';
