#include <vorl/material/MaterialHolder.h>

static const bool s_filed = Vorl::FileTypes<Vorl::MaterialHolder>();
