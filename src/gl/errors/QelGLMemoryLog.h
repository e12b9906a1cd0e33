#pragma once

// Logs how much of the card's memory is free, as far as the driver knows one of the two queries.
void QelLogVRAMInfo();
void QelLogVRAMInfoATI();
void QelLogVRAMInfoNVX();
