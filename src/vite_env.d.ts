interface ImportMetaEnv {
  readonly VITE_EDITION?: string;
  readonly VITE_PLATFORM?: string;
  readonly VITE_VERSION?: string;
  readonly VITE_BUILD_NUMBER?: string;
  readonly VITE_COPYRIGHT?: string;
  readonly VITE_MAKER?: string;
  readonly VITE_FILING_NUMBER?: string;
  readonly VITE_FILING_REGISTER?: string;
  readonly VITE_SUPPORT_EMAIL?: string;
  readonly VITE_API_ORIGIN?: string;
  readonly VITE_SITE_ORIGIN?: string;
  readonly VITE_ONECLICK_APP_KEY?: string;
  readonly VITE_WECHAT_APP_ID?: string;
  readonly VITE_WECHAT_UNIVERSAL_LINK?: string;
}
