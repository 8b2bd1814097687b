-- A movement can arrive before the user who made it.
ALTER TABLE "StockMovement" ALTER COLUMN "userId" DROP NOT NULL;
