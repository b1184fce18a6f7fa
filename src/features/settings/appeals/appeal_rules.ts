/*
 * Holds the limits and wording that the appeal forms and views share. A validation returns the
 * message to show, or undefined when the text is fine.
 */
import type { LanguageContext } from '../../../common/app_language.ts';
import type { ContactType } from '../../../data/translate/translation_policy_repository.ts';

export const longestContent = 2000;
export const longestContact = 200;

/**
 * Spreading counts code points, not UTF-16 units: "😀" counts as 1, though its length is 2.
 */
export const characterCount = (text: string): number => [...text].length;

/** What is wrong with the text of an appeal or of an addition to it. */
export function contentValidation({ tr }: LanguageContext, text: string): string | undefined {
  const length = characterCount(text.trim());
  if (length >= 10 && length <= longestContent) return undefined;
  return tr('请输入 10～2000 字的申诉内容', 'Enter 10–2,000 characters for your appeal');
}

export function contactValidation({ tr }: LanguageContext, type: ContactType, text: string): string | undefined {
  const contact = text.trim();
  // Contact details are optional, so blanks alone pass for each type.
  if (contact === '') return undefined;
  if (characterCount(contact) > longestContact) {
    return tr('联系方式不能超过 200 字', 'Contact details must be 200 characters or fewer');
  }
  if (type === 'email' && !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(contact)) {
    return tr('请输入有效邮箱', 'Enter a valid email address');
  }
  // "1234" fails, being one character short of five.
  if (type === 'phone' && !/^\+?[0-9 ()-]{5,30}$/.test(contact)) {
    return tr('请输入有效手机号', 'Enter a valid phone number');
  }
  return undefined;
}

export function appealStatusLabel({ tr }: LanguageContext, status: string): string {
  switch (status) {
    case 'pending':
      return tr('待处理', 'Pending');
    case 'accepted':
      return tr('已通过', 'Approved');
    case 'rejected':
      return tr('已驳回', 'Rejected');
    case 'withdrawn':
      return tr('已撤回', 'Withdrawn');
    default:
      // A status without a case of its own counts as in review.
      return tr('处理中', 'In review');
  }
}
