// Pages elsewhere load this by name. The speed-limit sign has one owner, which is another script.
window.KT_SPEED_LIMIT_CONTROLLER_DISABLED_SINGLE_OWNER_20260708 = true;
