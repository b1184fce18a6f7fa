/*
 * Sets or changes the account's password in two stages: one request to the service, then the
 * storing of the tokens it returns. `sent` holds the state between calls for the same operation.
 * No entry means the request may go out, an entry without tokens means its result is in doubt, and
 * one with tokens means that the local storing is left to do.
 */
import { ApiException, isRefusal, SessionChangedException } from '../api/api_exception.ts';
import { serviceCode } from '../api/service_code.ts';
import { AuthTokens } from './auth_tokens.ts';
import { identityFlowRequest } from './login_requests.ts';
import type { LoginSessionOperation, SessionManager } from './session_manager.ts';

const texts = {
  set: {
    wrongReply: '设置密码身份响应错误',
    inDoubt: '设置结果待确认，请返回并重新登录；若设置成功，可用新的账号密码登录',
    otherInput: '保存结果已返回，请保持原表单输入重试本地保存',
  },
  change: {
    wrongReply: '修改密码身份响应错误',
    inDoubt: '修改结果待确认，请返回并重新登录；若修改成功，请使用新密码登录',
    otherInput: '保存结果已返回，请保持原密码输入重试本地保存',
  },
};

/** A request that went out is never sent again; only the storing of its tokens is repeated. */
const sent = new WeakMap<LoginSessionOperation, { readonly password: string; readonly tokens?: AuthTokens }>();

type PasswordCall = (
  session: SessionManager,
  operation: LoginSessionOperation,
  password: string,
  proof: string,
) => Promise<void>;

/** Both end with new tokens for the same account, and so with a new epoch. */
export const setFirstPassword = passwordCall('set');
export const changePasswordWithProof = passwordCall('change');

function passwordCall(kind: keyof typeof texts): PasswordCall {
  const request = async (...[session, operation, password, proof]: Parameters<PasswordCall>) => {
    // The entry is made before the request goes out, so that a lost reply leaves a trace and the
    // next call doesn't send again.
    sent.set(operation, { password });
    const body = { new_password: password, reauth_proof: proof };
    const reply = await identityFlowRequest(session, operation, {
      method: 'POST',
      path: `/me/password/${kind}`,
      body,
    }).catch((error: unknown) => {
      // After such a refusal the entry goes, and the user can try again within the same operation.
      // After other errors it stays, and the next call reports the result as in doubt.
      if (isRefusal(error) && error.code >= 10000) sent.delete(operation);
      throw error;
    });
    const tokens = AuthTokens.fromJson(reply);
    if (
      tokens.user.id !== operation.scope.userId ||
      tokens.outcome !== 'credentials_updated' ||
      !tokens.user.passwordSet
    ) {
      throw new ApiException(-1, texts[kind].wrongReply);
    }
    sent.set(operation, { password, tokens });
  };

  return async (session, operation, password, proof) => {
    const check = () => session.checkLoginOperation(operation);
    check();
    if (!sent.has(operation)) await request(session, operation, password, proof);
    const kept = sent.get(operation);
    if (!kept?.tokens) throw new ApiException(serviceCode.unproven, texts[kind].inDoubt);
    // The kept tokens belong to the password that was sent. Going on with another input would
    // suggest that the new one had been set.
    if (kept.password !== password) throw new ApiException(serviceCode.unproven, texts[kind].otherInput);
    try {
      await session.installTokens(kept.tokens, check);
    } catch (error) {
      // A changed session is passed on as it is, since repeating the storing can't help there.
      // Other failures keep the entry for a retry.
      if (error instanceof SessionChangedException) throw error;
      const reason = 'credential_local_save_pending';
      throw new ApiException(-1, '密码已更新，本机保存未完成，请保持原输入重试', { reason });
    }
    sent.delete(operation);
  };
}
