// Private: the user logs out, or turns the machine off.
#pragma once

// From now on the main windows hear of it: WM_QUERYENDSESSION, and WM_ENDSESSION before they are closed.
// Called once.
void FollowSessionEnd();
