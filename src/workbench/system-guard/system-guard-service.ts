// Not built yet.

export interface SystemGuardDetail {
  securityVisibility?: { anomalies?: readonly unknown[] };
}

const nothingFound: SystemGuardDetail = {};

export const systemGuardService = {
  getDetail: () => nothingFound,
  subscribeDetail: (_listener: (detail: SystemGuardDetail) => void) => () => {},
  setPopoutAlwaysOnTop: (_alwaysOnTop: boolean, _isMiniHud?: boolean) => Promise.resolve(),
};
