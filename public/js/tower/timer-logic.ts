export {
  resolveSessionTimeRemain,
  shouldFreezeSessionTimer,
  visibleSessionTime,
} from "../session-timer-core";
