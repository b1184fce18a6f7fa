/** An order of the shelf; there is one object for each. */
export class ShelfSort {
  private static readonly _all = [
    new ShelfSort('default', '默认', 'Default'),
    new ShelfSort('progress', '进度', 'Progress'),
    new ShelfSort('title', '书名', 'Title'),
    new ShelfSort('level', '难度', 'Level'),
    new ShelfSort('words', '字数', 'Word count'),
    new ShelfSort('category', '分类', 'Category'),
    new ShelfSort('added', '加入时间', 'Date added'),
  ] as const;

  private constructor(
    readonly key: string,
    readonly label: string,
    readonly englishLabel: string,
  ) {}

  /** Only the catalogue's books have a level. */
  static offered({ includeLevel = true } = {}): readonly ShelfSort[] {
    return ShelfSort._all.filter(({ key }) => includeLevel || key !== 'level');
  }

  static byKey(key: string, options?: { readonly includeLevel?: boolean }): ShelfSort {
    return ShelfSort.offered(options).find((sort) => sort.key === key) ?? ShelfSort._all[0];
  }
}
