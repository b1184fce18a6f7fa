import { extensionOf } from './book_file.ts';

/** The author of a book that names none; shown through `importedBookAuthorForDisplay`. */
export const unknownAuthor = '导入书籍';

const unsupported = '仅支持 EPUB、TXT 或内含单本书的 ZIP';
/** What a host app says of any file that it doesn't know. */
const hostRefusals = new Set([unsupported, '仅支持 EPUB 和 TXT 文件']);

/** What is wrong with a file that is neither EPUB, TXT nor ZIP. */
export function unsupportedImportMessageFor(name: string): string {
  switch (extensionOf(name)) {
    case 'mobi':
    case 'azw':
    case 'azw3':
    case 'azw4':
    case 'kfx':
    case 'prc':
      return '这是 Kindle 格式，请到原站下载 EPUB 版本';
    case 'pdf':
      return 'PDF 版面固定，暂不支持点词翻译。请到原站下载 EPUB 或 TXT 版本';
    case 'acsm':
      return 'ACSM 是借阅授权文件，不是书本身，对应的书受 DRM 保护，暂不支持';
    default:
      return unsupported;
  }
}

/** Makes a host app's general refusal say what the file's name tells. */
export function refineNativeImportError(error: string, name: string): string {
  return hostRefusals.has(error) ? unsupportedImportMessageFor(name) : error;
}

export function importedBookAuthorForDisplay(author: string, english: boolean): string {
  return english && author === unknownAuthor ? 'Unknown author' : author;
}

/** An import's message in the language of the interface. */
export function bookImportErrorText(message: string, english: boolean): string {
  return english ? (englishTexts.get(message) ?? 'Could not save the book. Try again.') : message;
}

const englishTexts = new Map(
  Object.entries({
    'The file is empty.': ['文件内容为空'],
    'The file exceeds 64 MB. Choose a smaller EPUB or TXT file.': [
      '文件超过 64 MB',
      '文件超过 64 MB，请选择较小的 EPUB 或 TXT',
    ],
    'The TXT file contains binary data.': ['TXT 文件含有二进制内容'],
    'The TXT file has no text.': ['TXT 内容为空'],
    'The encoding of the TXT file is unsupported. Save it as UTF-8 or GBK.': [
      'TXT 编码暂不支持（目前支持 UTF-8 / GBK）',
    ],
    'The file has changed. Choose it again.': ['导入文件已变更，请重新选择'],
    'Choose an EPUB, TXT, or a ZIP containing one book.': [...hostRefusals],
    'The ZIP contains no EPUB or TXT file.': ['压缩包内没有 EPUB 或 TXT'],
    'The ZIP contains more than one book. Unzip it and choose one.': ['压缩包内有多本书，请解压后选择一本'],
    'Password-protected ZIP files are unsupported.': ['暂不支持加密压缩包'],
    'The book in the ZIP exceeds 64 MB.': ['压缩包内的书超过 64 MB'],
    'The ZIP is damaged or uses an unsupported format.': ['压缩包损坏或格式不支持'],
    'This EPUB is DRM-protected and cannot be imported.': ['这本 EPUB 受版权保护（DRM），暂不支持'],
    'This is a Kindle file. Download the EPUB version from the site instead.': [unsupportedImportMessageFor('.mobi')],
    "PDFs have a fixed layout and can't be translated word by word. Download the EPUB or TXT version instead.": [
      unsupportedImportMessageFor('.pdf'),
    ],
    'An ACSM file is a loan license, not the book, and the book it unlocks is DRM-protected.': [
      unsupportedImportMessageFor('.acsm'),
    ],
    'Could not read the file. Choose it again.': [
      '无法读取文件，请重新打开或选择文件',
      '无法读取文件，请重新选择',
      '无法读取文件',
    ],
    'Could not read the file. Share it again.': ['无法读取文件，请重新分享'],
    'Another book is being imported. Try again shortly.': ['已有导入正在处理中，请稍后重试'],
    'Encrypted EPUB files are unsupported.': ['暂不支持加密 EPUB', '暂不支持带加密资源的 EPUB'],
    'The unpacked EPUB is too large.': ['EPUB 内文件数量过多', 'EPUB 解压后过大'],
    'The EPUB contains an invalid path or link.': ['EPUB 包含无效文件路径', 'EPUB 包含不支持的链接文件'],
    'The EPUB uses an unsupported compression format.': ['EPUB 压缩格式不支持'],
    'The file is damaged or uses an unsupported EPUB format.': [
      'EPUB 内容校验失败',
      '文件不是有效的 EPUB',
      'EPUB 文件损坏或格式不支持',
      'EPUB 解压内容超过声明大小',
    ],
  }).flatMap(([english, messages]) => messages.map((message) => [message, english] as const)),
);
