import { getBridge } from '../bridge'

/** An update that has just been installed then gives way to the version before it. */
export function reportPageCrash() {
  getBridge()
    ?.reportPageCrash()
    .catch(() => {})
}
