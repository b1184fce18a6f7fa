/** What went wrong with a call, by the service's word or by a rule on the device. */
export const serviceCode = {
  /** Something went wrong that has no code of its own. */
  failed: 10000,
  /** A value that the call can't take. */
  invalidInput: 10001,
  /** Data of another form than was agreed. */
  unreadableData: 10006,
  /** Only who has read 30 % of a book may rate it. */
  readTooLittle: 10301,
  /** The shelf has a group of that name. */
  groupNameTaken: 10303,
  /** The shelf has no such group any more. */
  unknownGroup: 10304,
  /** The book isn't in the catalogue any more. */
  unknownBook: 10305,
  /** A guest asked for what needs an account. */
  accountNeeded: 10401,
  /** The account has no phone number yet. */
  phoneNeeded: 10402,
  /** This way to sign in is not offered here. */
  methodUnavailable: 10403,
  /** The way to sign in is offered, but does not work now. */
  methodFailed: 10404,
  /** The code from the text message is wrong or too old. */
  wrongSmsCode: 10405,
  /** The number or sign-in belongs to an account already. */
  identityTaken: 10406,
  /** The sign-in or verification took too long. */
  attemptExpired: 10407,
  /** The account's owner has to prove who they are first. */
  unproven: 10408,
  /** Another sign-in has come between. */
  signInOvertaken: 10409,
  /** An account keeps at least one way to sign in. */
  lastMethod: 10410,
  /** The next text message has to wait. */
  askedTooOften: 10412,
  /** Apple has withdrawn its permission, or is about to. */
  appleRevoked: 10413,
  /** What another app answered doesn't belong to this sign-in. */
  invalidCredential: 10414,
  /** A number may be changed once in 30 days. */
  phoneChangedRecently: 10415,
  /** Another device has to sign out first. */
  deviceLimit: 10430,
  /** The list of devices that was chosen from is outdated. */
  devicesChanged: 10431,
  /** The service wants to check the device before it translates. */
  deviceUnconfirmed: 10432,
  /** The service translates for newer versions only. */
  appOutdated: 10433,
  /** Devices were signed out a short while ago. */
  devicesChangedRecently: 10434,
  /** The account has more devices than it may have by now. */
  deviceLimitLowered: 10435,
  /** The number has used up its one-tap sign-ins of the day. */
  oneTapLimit: 10436,
  /** The carrier offers no one-tap sign-in now. */
  oneTapUnavailable: 10437,
  /** The service can't read the request. */
  invalidRequest: 40000,
  /** The request has no session that the service knows. */
  notSignedIn: 40100,
  /** The session has ended, or was replaced by another. */
  sessionChanged: 40101,
  /** Phone number or password is wrong. */
  wrongPassword: 40102,
  /** The account is gone, and so is all that belongs to it. */
  accountDeleted: 40103,
  /** Too many tries to sign in. */
  signedInTooOften: 40104,
  /** The idempotency key came with another request before. */
  keyUsed: 40900,
  /** The service has a newer version of the record. */
  recordOutdated: 40901,
  /** The next translation has to wait a moment. */
  translatedTooFast: 42901,
  /** The account may not translate for a while; there is an appeal. */
  translationPaused: 42902,
  /** The account translates on too many devices at once. */
  translatedOnTooManyDevices: 42904,
  /** The service has to be left alone for a while. */
  tooManyRequests: 42905,
  /** Nobody gets translations now. */
  translationClosed: 50301,
};
