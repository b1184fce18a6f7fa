/** For a page's title, a sheet or a dialog: it takes the focus on opening, so that screen readers say what has come. */
export const entrance = { tabIndex: -1, 'data-entrance': true } as const;
