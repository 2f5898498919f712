// The clock in the tower's header is the one that all graphics reckon with.
export {
  resolveSessionTimeRemain,
  shouldFreezeSessionTimer,
  visibleSessionTime,
} from "../session-timer-core";
