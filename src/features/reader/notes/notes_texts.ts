import type { LanguageContext } from '../../../common/app_language.ts';
import type { Bookmark } from '../../../data/notes/bookmark.ts';

export type NotesTab = 'excerpts' | 'notes' | 'bookmarks';

export function notesTexts({ tr }: LanguageContext, tab: NotesTab) {
  return {
    excerpts: {
      name: tr('摘录', 'Excerpt'),
      hint: tr('搜索摘录', 'Search excerpts'),
      empty: tr('长按原文保存摘录', 'Press and hold the text to save an excerpt'),
      noMatch: tr('没有匹配的摘录', 'No matches'),
      question: tr('删除这条摘录？', 'Delete this excerpt?'),
      notLoaded: tr('摘录加载失败，请稍后重试', "Couldn't load excerpts. Try again later."),
      notDeleted: tr('摘录删除失败，请重试', "Couldn't delete the excerpt. Try again."),
    },
    notes: {
      name: tr('笔记', 'Notes'),
      hint: tr('搜索笔记', 'Search notes'),
      empty: tr('长按原文写下笔记', 'Press and hold the text to add a note'),
      noMatch: tr('没有匹配的笔记', 'No matches'),
      question: tr('删除这条笔记？', 'Delete this note?'),
      notLoaded: tr('笔记加载失败，请稍后重试', "Couldn't load notes. Try again later."),
      notDeleted: tr('笔记删除失败，请重试', "Couldn't delete the note. Try again."),
    },
    bookmarks: {
      name: tr('书签', 'Bookmarks'),
      hint: tr('搜索书签', 'Search bookmarks'),
      empty: tr('在阅读页下拉即可添加书签', 'Pull down while reading to add a bookmark'),
      noMatch: tr('没有匹配的书签', 'No matches'),
      question: tr('删除这条书签？', 'Delete this bookmark?'),
      notLoaded: tr('书签加载失败，请稍后重试', "Couldn't load bookmarks. Try again later."),
      notDeleted: tr('书签删除失败，请重试', "Couldn't delete the bookmark. Try again."),
    },
  }[tab];
}

export function bookmarkTitle({ tr }: LanguageContext, { label }: Bookmark): string {
  return label || tr('未命名书签', 'Untitled bookmark');
}
